import type { LocalImageItemStatus, RetryImageSpec } from '../../../contract/local-images'
import type { LocalImageJobRecord } from './queue-records'

/** What a user may start again; a retry reaches further than a resume and may change the size. */
export interface Requeue {
  retry?: boolean
  imageSpec?: RetryImageSpec
}

// Never "outcome_unknown": the model service may have made and charged those images.
const RESUMABLE: readonly LocalImageItemStatus[] = ['paused']
const RETRYABLE: readonly LocalImageItemStatus[] = ['paused', 'failed', 'canceled']

export function requeueItems(job: LocalImageJobRecord, { retry, imageSpec }: Requeue): void {
  const statuses = retry ? RETRYABLE : RESUMABLE
  for (const item of job.items) {
    if (!statuses.includes(item.status)) continue
    // A manifest fixes the size along with the rest.
    if (retry && imageSpec && !item.input.workflowManifestSha256) {
      const { size, resolutionTier, autoAspectRatio } = imageSpec
      Object.assign(item.input, { size, resolutionTier, autoAspectRatio })
    }
    item.status = 'queued'
    delete item.error
  }
}
