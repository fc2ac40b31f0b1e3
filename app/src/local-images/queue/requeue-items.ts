import type { LocalImageItemStatus, RetryImageSpec } from '../../../../contract/local-images'
import type { LocalImageJobRecord } from './queue-records'

/** A retry also covers failed and canceled items, and may change the image size. */
export interface Requeue {
  retry?: boolean
  imageSpec?: RetryImageSpec
}

// "outcome_unknown" is never requeued: the model may have generated and billed those images.
const RESUMABLE: readonly LocalImageItemStatus[] = ['paused']
const RETRYABLE: readonly LocalImageItemStatus[] = ['paused', 'failed', 'canceled']

export function requeueItems(job: LocalImageJobRecord, { retry, imageSpec }: Requeue): void {
  const statuses = retry ? RETRYABLE : RESUMABLE
  for (const item of job.items) {
    if (!statuses.includes(item.status)) continue
    // An item with a manifest keeps its size, because the manifest has frozen it.
    if (retry && imageSpec && !item.input.workflowManifestSha256) {
      const { size, resolutionTier, autoAspectRatio } = imageSpec
      Object.assign(item.input, { size, resolutionTier, autoAspectRatio })
    }
    item.status = 'queued'
    delete item.error
  }
}
