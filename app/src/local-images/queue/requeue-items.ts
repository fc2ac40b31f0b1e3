import type {
  LocalImageItemStatus,
  LocalImageRequest,
  RetryImageSpec,
} from '../../../../contract/local-images'
import { itemInputs } from './item-inputs'
import type { LocalImageJobRecord } from './queue-records'

/** A retry also covers failed and canceled items, and may change the image size. */
export interface Requeue {
  retry?: boolean
  imageSpec?: RetryImageSpec
  /** The project's current prompts. */
  request?: LocalImageRequest
}

// "outcome_unknown" is never requeued: the model may have generated and billed those images.
const RESUMABLE: readonly LocalImageItemStatus[] = ['paused']
const RETRYABLE: readonly LocalImageItemStatus[] = ['paused', 'failed', 'canceled']

export function requeueItems(
  job: LocalImageJobRecord,
  { retry, imageSpec, request }: Requeue,
): void {
  const statuses = retry ? RETRYABLE : RESUMABLE
  const currentInputs = request && itemInputs(request, job.profileId, 'generation')
  for (const item of job.items) {
    if (!statuses.includes(item.status)) continue
    // An item with a manifest keeps its size, because the manifest has frozen it.
    if (retry && imageSpec && !item.input.workflowManifestSha256) {
      const { size, resolutionTier, autoAspectRatio } = imageSpec
      Object.assign(item.input, { size, resolutionTier, autoAspectRatio })
    }
    const current = currentInputs?.[item.planIndex - 1]
    if (current) item.input = withCurrentPlan(item.input, current)
    item.status = 'queued'
    delete item.error
  }
  if (!request || job.kind !== 'generation') return
  // The finished images are delivered together with the missing ones, under the same manifest.
  for (const { input } of job.items) input.workflowManifestSha256 = request.workflowManifestSha256
}

function withCurrentPlan(input: LocalImageRequest, current: LocalImageRequest): LocalImageRequest {
  const { prompts, imagePlanSizes, workflowManifestSha256 } = current
  const { size, resolutionTier, autoAspectRatio } = current
  return {
    ...input,
    ...{ prompts, imagePlanSizes, workflowManifestSha256, size, resolutionTier, autoAspectRatio },
    projectAssets: current.projectAssets ?? input.projectAssets,
  }
}
