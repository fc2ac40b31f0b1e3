import type { ImageSpec } from '../../../api/records/image-spec'
import { supportedTier } from '../../composer/models/model-choice'
import { COUNT_EDITABLE_STATUSES, SPEC_EDITABLE_STATUSES } from '../../image-spec/editable-statuses'
import { withResolutionTier } from '../../image-spec/normalize-image-spec'
import type { WorkspaceState } from '../state/workspace-state'
import { isRequestPending } from './activity'
import { isImageSpecLocked } from './local-images'
import { isRetired } from './project'

export function isImageSpecEditable(state: WorkspaceState): boolean {
  const { project, job } = state.runtime
  if (!project) return true
  if (isRetired(state) || isImageSpecLocked(state)) return false
  // Images of the old size, which the model may be about to generate, could not be delivered.
  if (isRequestPending(state, 'generateImages', 'runLocalJobAction')) return false
  const canBeRetried = job?.retryable && (job.status === 'failed' || job.status === 'canceled')
  // What has failed can be generated again, by another model too.
  return (
    SPEC_EDITABLE_STATUSES.includes(project.status) ||
    project.status === 'failed' ||
    canBeRetried === true
  )
}

export function isImageCountEditable(state: WorkspaceState): boolean {
  const { project } = state.runtime
  if (!project) return true
  return (
    !isRetired(state) &&
    COUNT_EDITABLE_STATUSES.includes(project.status) &&
    !isImageCountLocked(state)
  )
}

/** The spec as the selected model can generate it. */
export function supportedImageSpec(
  { modelChoice, capabilities }: Pick<WorkspaceState, 'modelChoice' | 'capabilities'>,
  spec: ImageSpec,
): ImageSpec {
  const tier = supportedTier(spec.image_resolution_tier, modelChoice, capabilities)
  return withResolutionTier(spec, tier)
}

/** The count is fixed once the prompts exist. */
export function isImageCountLocked({ runtime: { project } }: WorkspaceState): boolean {
  return (project?.directions ?? []).length > 0
}

export function maximumImageCount(state: WorkspaceState): number {
  const { capabilities, imageCount, lastManualCount } = state
  const count = imageCount === 'auto' ? lastManualCount : imageCount
  return capabilities?.max_image_count ?? Math.max(1, count)
}
