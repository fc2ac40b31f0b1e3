/*
 * Builds the image entries of the conversation timeline from service images, local images and
 * local jobs. Both sorts of image are first brought into one shape, whose `kind` decides the
 * grouping: first generations share a single group, regenerations get one per batch, and revisions
 * one each. Local jobs that have not succeeded become groups of their own, after a check for a
 * newer image that repeats them. One sort by time then merges everything.
 */
import type { LocalGeneration, LocalImageJob } from '../../../contract/local-images'
import type { ImageVariant } from '../../api/records/image-variant'
import { parseServerTime } from '../../api/records/parse-server-time'
import {
  batchKey,
  type DeliveredImage,
  deliveredImageFromLocal,
  deliveredImageFromVariant,
  type ProjectImages,
  promptRegenerationBatch,
} from './delivered-image'
import type { DeliveryGroup, ImageGroup } from './image-group'

interface GroupSources extends ProjectImages {
  readonly localJobs: readonly LocalImageJob[]
  readonly apiBaseUrl: string
}

/** An image with the fields that determine its group. */
interface GroupableImage {
  readonly image: DeliveredImage
  readonly kind: LocalGeneration['kind']
  /** The user's request, if no service message records it. */
  readonly request?: string
  /** Shared by images regenerated together from one prompt. */
  readonly batch: string
}

/**
 * Groups the images into first generation, regenerations, revisions and unfinished jobs, by time.
 */
export function buildImageGroups(project: GroupSources): ImageGroup[] {
  const { variants, localImages, localJobs, apiBaseUrl, clockOffset } = project
  const entries = [
    ...variants.map((variant) => fromVariant(variant, apiBaseUrl)),
    ...localImages.map((image) => fromLocalImage(image, project)),
  ]
  const groups: ImageGroup[] = [
    ...initialImages(entries.filter(({ kind }) => kind === 'generation')),
    ...regenerations(entries.filter(({ kind }) => kind === 'prompt_regeneration')),
    ...revisions(entries.filter(({ kind }) => kind === 'revision')),
    ...localJobs
      .filter((job) => job.status !== 'succeeded')
      .map((job) => {
        // An updated job moves to the time of its update. The comparison below and the final sort
        // need this value on the same clock as `image.time`.
        const createdAt = parseServerTime(job.updatedAt || job.createdAt) + clockOffset
        // A repeat has the same kind and image number and is strictly newer. For a revision of
        // image 2 that failed at 08:01, one made at 08:02 counts and one made at 08:00 does not.
        // Only the job's first item is compared.
        const isRepeated = entries.some(
          ({ image, kind }) =>
            kind === job.kind &&
            image.direction_image_index === (job.items[0]?.planIndex || 1) &&
            image.time > createdAt,
        )
        return { kind: 'local-job' as const, id: `local-job-${job.id}`, createdAt, job, isRepeated }
      }),
  ]
  // Equal times keep the order built above, with jobs last. A group of unknown time has 0 and
  // comes first.
  return groups.sort((a, b) => a.createdAt - b.createdAt)
}

function fromVariant(variant: ImageVariant, apiBaseUrl: string): GroupableImage {
  const batch = promptRegenerationBatch(variant)
  const revision = variant.source_variant_id ? 'revision' : 'generation'
  // A batch outranks a source image: a regenerated variant that also names a source is no
  // revision. `batch` is read only for regenerations, so its value doesn't matter for the other
  // kinds.
  return {
    image: deliveredImageFromVariant(variant, apiBaseUrl),
    kind: batch ? 'prompt_regeneration' : revision,
    batch: `server-prompt-regeneration-${batch}`,
  }
}

function fromLocalImage(image: LocalGeneration, project: ProjectImages): GroupableImage {
  // The prefix in `batch` keeps a local batch apart from a service batch with the same id.
  return {
    image: deliveredImageFromLocal(image, project),
    kind: image.kind,
    request: image.displayPrompt || image.prompt,
    batch: `local-prompt-regeneration-${batchKey(image)}`,
  }
}

function initialImages(entries: readonly GroupableImage[]): DeliveryGroup[] {
  // Without this, zero local images out of zero would pass as all local below and produce an empty
  // card.
  if (entries.length === 0) return []
  const images = entries.map(({ image }) => image)
  // Local images are ordered by image number, while service images keep their given order and go
  // before them. `filter` has already made a copy, so sorting leaves `images` alone.
  const localImages = images
    .filter((image) => image.local)
    .sort((a, b) => a.direction_image_index - b.direction_image_index)
  // One service image is enough to make the group not local and to drop the note that it is saved
  // on this machine only.
  const local = localImages.length === images.length
  return [
    {
      kind: 'delivery',
      id: 'initial-images',
      createdAt: earliestTime(entries),
      images: [...images.filter((image) => !image.local), ...localImages],
      context: local ? '桌面端生成完成 · 仅保存在本机' : undefined,
      local,
    },
  ]
}

function regenerations(entries: readonly GroupableImage[]): DeliveryGroup[] {
  return [...new Set(entries.map(({ batch }) => batch))].map((id) => {
    const items = entries.filter(({ batch }) => batch === id)
    // `items` has at least one entry because the id came from `entries`. The batch prefix
    // separates the two sources, so the first image's `local` holds for the whole group.
    return {
      kind: 'delivery',
      id,
      createdAt: earliestTime(items),
      images: items.map(({ image }) => image),
      context: '提示词重生成',
      local: items[0]!.image.local,
      request: { type: 'prompt_regeneration_request', text: '重新生成图片' },
    }
  })
}

/** Server and local revisions share one round count. */
function revisions(entries: readonly GroupableImage[]): DeliveryGroup[] {
  // The round is the position by time, so a revision with an earlier time that turns up later
  // renumbers those after it.
  return entries
    .toSorted((a, b) => a.image.time - b.image.time)
    .map(({ image, request }, position) => ({
      kind: 'delivery',
      id: `${image.local ? 'local' : 'server'}-revision-${image.id}`,
      createdAt: image.time,
      images: [image],
      context: `第 ${position + 1} 轮图片修改`,
      local: image.local,
      request: request ? { type: 'revision_request', text: request } : undefined,
    }))
}

/** The earliest time among the images; 0 if none is known. */
function earliestTime(entries: readonly GroupableImage[]): number {
  // Unknown times are 0 and are dropped first; otherwise a single one would pull the whole group
  // to the start of the timeline.
  const times = entries.map(({ image }) => image.time).filter(Boolean)
  return times.length > 0 ? Math.min(...times) : 0
}
