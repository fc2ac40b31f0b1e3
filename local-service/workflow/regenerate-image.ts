/*
 * Queues new versions of images in a delivered project from a prompt the user has edited. The
 * request is checked first; then the job is queued, the prompt and the image spec are stored in
 * the project, and the manifest is frozen again. The project stays delivered meanwhile, so a
 * failed regeneration does not take that status away.
 */
import { HttpError, notFound } from '../http/http-error'
import { textField } from '../http/read-fields'
import { applyImageSpec, checkManifest, freezeManifest } from '../projects/freeze-manifest'
import { readImageSpec } from '../projects/image-spec'
import type { ProjectRecord } from '../projects/project-record'
import { newId } from '../records/new-id'
import type { ServiceContext } from '../records/service-context'
import { planIndexesUpTo } from './propose-directions'
import { queueJob } from './queue-job'

/** Regenerates a delivered image from an edited prompt, keeping earlier versions. */
export function regenerateImage(
  context: ServiceContext,
  record: ProjectRecord,
  target: { directionId: string; planIndex: number },
  body: Record<string, unknown>,
): void {
  const { project } = record
  const direction = project.directions.find(({ id }) => id === target.directionId)
  const plan = direction?.image_plans.find(({ index }) => index === target.planIndex)
  const prompt = textField(body, 'image_prompt')
  if (!direction || !plan) throw notFound('这条图片方案')
  if (!prompt) throw new HttpError(400, 'PROMPT_MISSING', '图生图提示词不能为空。')
  if (project.status !== 'delivered') {
    throw new HttpError(409, 'NOT_DELIVERED', '作品交付后才能重新生成。')
  }
  checkManifest(record, body.expected_manifest_sha256)

  // A direct batch has one plan for its images: with a resolved count of 3, editing plan 1 remakes
  // images 1, 2 and 3. A single plan remakes just its own image.
  const isBatch = plan.generation_mode !== 'single' && plan.generation_mode !== 'direct_single'
  // Shared by the images of this job and spread last into each variant's generation parameters,
  // where this workflow name replaces the default one.
  const parameters = {
    workflow: 'product_main_image_v1_prompt_regeneration',
    regeneration_batch_id: newId('regeneration'),
    regeneration_mode: plan.generation_mode,
    regeneration_plan_index: plan.index,
  }
  const planIndexes = isBatch
    ? planIndexesUpTo(project.resolved_target_image_count ?? 1)
    : [target.planIndex]
  // Throws if a job is still active, before the plan's prompt is changed.
  queueJob(context, record, 'prompt_regeneration_v2', {
    images: planIndexes.map((planIndex) => ({
      planIndex,
      directionId: direction.id,
      sourceVariantId: null,
      prompt,
      parameters,
    })),
  })
  // Stored before the manifest is frozen, so that the freeze is given the new prompt.
  plan.image_prompt = prompt
  applyImageSpec(context.records, record, readImageSpec(body))
  freezeManifest(context.records, record)
}
