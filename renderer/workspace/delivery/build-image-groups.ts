import type { LocalGeneration, LocalImageJob } from '../../../contract/local-images'
import type { ImageVariant } from '../../api/records/image-variant'
import { parseServerTime } from '../../api/records/parse-server-time'
import {
  batchKey,
  type DeliveredImage,
  deliveredImageFromLocal,
  deliveredImageFromVariant,
  promptRegenerationBatch,
} from './delivered-image'
import type { DeliveryGroup, ImageGroup } from './image-group'

interface ProjectImages {
  readonly variants: readonly ImageVariant[]
  /** Earliest first. */
  readonly localImages: readonly LocalGeneration[]
  readonly localJobs: readonly LocalImageJob[]
  readonly apiBaseUrl: string
}

/** An image with what decides its group. */
interface MadeImage {
  readonly image: DeliveredImage
  readonly kind: LocalGeneration['kind']
  readonly time: number
  /** What the user asked for, where no message of the service tells it. */
  readonly request?: string
  /** Images made again together from one prompt. */
  readonly batch: string
}

/** The project's images as they came: first ones, new tries, revisions and open jobs, by time. */
export function buildImageGroups(project: ProjectImages): ImageGroup[] {
  const { variants, localImages, localJobs, apiBaseUrl } = project
  const made = [
    ...variants.map((variant) => madeByService(variant, apiBaseUrl)),
    ...localImages.map((image) => madeHere(image, localImages)),
  ]
  const groups: ImageGroup[] = [
    ...firstImages(made.filter(({ kind }) => kind === 'generation')),
    ...regenerations(made.filter(({ kind }) => kind === 'prompt_regeneration')),
    ...revisions(made.filter(({ kind }) => kind === 'revision')),
    ...localJobs
      .filter((job) => job.status !== 'succeeded')
      .map((job) => ({
        kind: 'local-job' as const,
        id: `local-job-${job.id}`,
        createdAt: parseServerTime(job.updatedAt || job.createdAt),
        job,
      })),
  ]
  return groups.sort((one, other) => one.createdAt - other.createdAt)
}

function madeByService(variant: ImageVariant, apiBaseUrl: string): MadeImage {
  const batch = promptRegenerationBatch(variant)
  const revision = variant.source_variant_id ? 'revision' : 'generation'
  return {
    image: deliveredImageFromVariant(variant, apiBaseUrl),
    kind: batch ? 'prompt_regeneration' : revision,
    time: parseServerTime(variant.created_at),
    batch: `server-prompt-regeneration-${batch}`,
  }
}

function madeHere(image: LocalGeneration, saved: readonly LocalGeneration[]): MadeImage {
  return {
    image: deliveredImageFromLocal(image, saved),
    kind: image.kind,
    time: parseServerTime(image.createdAt),
    request: image.displayPrompt || image.prompt,
    batch: `local-prompt-regeneration-${batchKey(image)}`,
  }
}

function firstImages(made: readonly MadeImage[]): DeliveryGroup[] {
  if (made.length === 0) return []
  const images = made.map(({ image }) => image)
  const here = images
    .filter((image) => image.local)
    .sort((one, other) => one.direction_image_index - other.direction_image_index)
  const local = here.length === images.length
  return [
    {
      kind: 'delivery',
      id: 'initial-images',
      createdAt: earliestTime(made),
      images: [...images.filter((image) => !image.local), ...here],
      context: local ? '桌面端生成完成 · 仅保存在本机' : undefined,
      local,
    },
  ]
}

function regenerations(made: readonly MadeImage[]): DeliveryGroup[] {
  return [...new Set(made.map(({ batch }) => batch))].map((id) => {
    const items = made.filter(({ batch }) => batch === id)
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

/** Revisions of the service and of this machine count as one row of rounds. */
function revisions(made: readonly MadeImage[]): DeliveryGroup[] {
  return made
    .toSorted((one, other) => one.time - other.time)
    .map(({ image, time, request }, position) => ({
      kind: 'delivery',
      id: `${image.local ? 'local' : 'server'}-revision-${image.id}`,
      createdAt: time,
      images: [image],
      context: `第 ${position + 1} 轮图片修改`,
      local: image.local,
      request: request ? { type: 'revision_request', text: request } : undefined,
    }))
}

/** 0 when no time is known. */
function earliestTime(made: readonly MadeImage[]): number {
  const known = made.map(({ time }) => time).filter(Boolean)
  return known.length > 0 ? Math.min(...known) : 0
}
