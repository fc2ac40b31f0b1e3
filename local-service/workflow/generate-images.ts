/*
 * Turns the direction the user selected into a generation job with one planned image per index.
 * Direction, project status and manifest are checked first, then the image spec is applied and the
 * job is queued; the workflow steps later make the images one by one.
 */
import { HttpError } from '../http/http-error'
import { applyImageSpec, checkManifest } from '../projects/freeze-manifest'
import { readImageSpec } from '../projects/image-spec'
import type { PlannedImage } from '../projects/job'
import type { Direction, ImagePlan } from '../projects/project'
import type { ProjectRecord } from '../projects/project-record'
import type { ServiceContext } from '../records/service-context'
import { planIndexesUpTo } from './propose-directions'
import { queueJob } from './queue-job'

/** Queues the first images of the confirmed direction. */
export function generateImages(
  context: ServiceContext,
  record: ProjectRecord,
  body: Record<string, unknown>,
): void {
  const { project } = record
  const direction = project.directions.find(({ id }) => id === project.selected_direction_id)
  if (!direction) throw new HttpError(409, 'DIRECTION_MISSING', '请先确认创意方向。')
  // Failed counts as a valid start, so a new job can take the place of one that failed.
  if (project.status !== 'ready_to_generate' && project.status !== 'failed') {
    throw new HttpError(409, 'ALREADY_GENERATED', '当前项目已经生成过候选图。')
  }
  checkManifest(record, body.expected_manifest_sha256)
  applyImageSpec(context.records, record, readImageSpec(body))

  queueJob(context, record, 'generation_v2', {
    images: imagesOf(direction, project.resolved_target_image_count ?? 1),
  })
  // Set after queueJob, which saves the current status as statusBefore; the other way round, a
  // cancellation would restore "generating".
  project.status = 'generating'
}

function imagesOf(direction: Direction, count: number): PlannedImage[] {
  const plans = direction.image_plans
  // For a count of 3 and a direct direction with one plan of index 1, images 2 and 3 find no plan
  // of their own and take plans[0].
  return planIndexesUpTo(count).map((planIndex) => ({
    planIndex,
    directionId: direction.id,
    sourceVariantId: null,
    // Direct generation uses one prompt for all images.
    prompt: promptOf(plans.find(({ index }) => index === planIndex) ?? plans[0]),
    parameters: {},
  }))
}

function promptOf(plan: ImagePlan | undefined): string {
  return plan?.image_prompt ?? plan?.prompt ?? ''
}
