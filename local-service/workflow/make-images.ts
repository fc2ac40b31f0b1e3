/*
 * Makes a job's images one per call and delivers them when the job is done. Each call stores a
 * recipe in the image records and a matching variant in the project under the same id, then
 * advances the job's counter. New variants stay unsettled until delivery, which settles them,
 * closes the job and marks the project delivered.
 */
import type { ImageRecipe } from '../images/image-recipe'
import { plannedSize } from '../projects/image-spec'
import type { Job, PlannedImage } from '../projects/job'
import type { Variant } from '../projects/project'
import type { ProjectRecord } from '../projects/project-record'
import { newId } from '../records/new-id'
import type { ServiceContext } from '../records/service-context'
import { serviceTime } from '../records/service-time'
import { quotedHeadline } from './headline'
import { posterPlan } from './poster-plans'

const THUMBNAIL_WIDTH = 360

/** Adds the job's next image to the project, still unsettled. */
export function makeNextImage(context: ServiceContext, record: ProjectRecord, job: Job): void {
  // finishedImages is both the count of images made and the index of the next one, so a retried
  // job goes on where it stopped. The caller must not ask for more images than the job has
  // planned.
  const planned = job.images[job.finishedImages]!
  const { project } = record
  const id = newId('variant')
  // Earlier versions are matched by image index alone: with two variants of image 2 present, the
  // new one becomes version 3.
  const sameImage = project.variants.filter(
    (variant) => variant.direction_image_index === planned.planIndex,
  )
  context.records.images.put({
    id,
    ownerId: record.ownerId,
    projectId: record.id,
    title: posterPlan(planned.planIndex).title,
    recipe: recipeOf(context, record, planned, sameImage.length),
  })
  const variant: Variant = {
    id,
    image_url: `/api/variants/${id}/image`,
    thumbnail_url: `/api/variants/${id}/image?width=${THUMBNAIL_WIDTH}`,
    version_index: sameImage.length + 1,
    settlement_status: 'unsettled',
    source_variant_id: planned.sourceVariantId,
    direction_id: planned.directionId,
    direction_image_index: planned.planIndex,
    created_at: serviceTime(context.now()),
    generation_params_json: {
      workflow: 'product_main_image_v1',
      image_spec: {
        resolution_tier: project.image_resolution_tier,
        aspect_ratio: project.image_aspect_ratio,
        ...plannedSize(project),
      },
      ...planned.parameters,
    },
  }
  project.variants.push(variant)
  // Raised last, because the steps compare it with the number of planned images to decide whether
  // to deliver.
  job.finishedImages += 1
}

/** Settles the job's images, so that they can be revised, edited and downloaded. */
export function deliverImages(
  _context: ServiceContext,
  { project }: ProjectRecord,
  job: Job,
): void {
  // Goes over the whole project, so unsettled images left by an earlier failed job are settled
  // too.
  for (const variant of project.variants) variant.settlement_status = 'settled'
  if (job.messageOnDelivery) project.messages.push(job.messageOnDelivery)
  // Counted at delivery, so a revision that fails or is canceled uses up no round.
  if (job.workflow === 'revision_v2') project.revision_count += 1
  project.status = 'delivered'
  job.status = 'succeeded'
}

function recipeOf(
  { records }: ServiceContext,
  { project }: ProjectRecord,
  { planIndex, prompt, sourceVariantId }: PlannedImage,
  earlierVersions: number,
): ImageRecipe {
  // A revision inherits poster and headline from its source image, unless the feedback quotes new
  // words for the headline.
  const source = sourceVariantId ? records.images.get(sourceVariantId)?.recipe : undefined
  // In the version below, a first image with index 5 gets 1 + 0 + floor(4 / 4) = 2, and a second
  // version of image 2 gets 1 + 1 + 0 = 2.
  return {
    ...plannedSize(project),
    poster: source?.poster ?? posterPlan(planIndex).poster,
    headline: quotedHeadline(prompt) || source?.headline || '',
    // The fifth image reuses the first poster with the next palette.
    version: 1 + earlierVersions + Math.floor((planIndex - 1) / 4),
  }
}
