import type { LocalGeneration } from '../../../contract/local-images'
import type { ImageVariant } from '../../api/records/image-variant'
import { resolveMediaUrl } from '../../images/media-url'

const PROMPT_REGENERATION = 'product_main_image_v1_prompt_regeneration'

/** One image of a project as the screens show it, made by the service or on this machine. */
export interface DeliveredImage
  extends Pick<
    ImageVariant,
    'id' | 'image_url' | 'source_variant_id' | 'direction_id' | 'generation_params_json'
  > {
  /** Made on this machine. */
  readonly local: boolean
  readonly thumbnail_url?: string
  readonly version_index: number
  readonly settlement_status: string
  readonly direction_image_index: number
  /** Absent for a local image: it does not expire. */
  readonly created_at?: string
}

export function deliveredImageFromVariant(
  variant: ImageVariant,
  apiBaseUrl: string,
): DeliveredImage {
  return {
    ...variant,
    local: false,
    image_url: resolveMediaUrl(variant.image_url, apiBaseUrl),
    thumbnail_url: resolveMediaUrl(variant.thumbnail_url || variant.image_url, apiBaseUrl),
    version_index: variant.version_index || 1,
    settlement_status: variant.settlement_status || 'unsettled',
    direction_image_index: variant.direction_image_index || 1,
  }
}

/** `saved` are all images of the project on this machine; they tell the image's version. */
export function deliveredImageFromLocal(
  image: LocalGeneration,
  saved: readonly LocalGeneration[],
): DeliveredImage {
  return {
    id: image.id,
    local: true,
    image_url: image.imageUrl,
    version_index: localVersion(image, saved),
    settlement_status: 'settled',
    source_variant_id: image.sourceImageId,
    direction_image_index: image.planIndex || 1,
    generation_params_json:
      image.kind === 'prompt_regeneration'
        ? { workflow: PROMPT_REGENERATION, regeneration_batch_id: batchKey(image) }
        : undefined,
  }
}

/** The images of one batch share a version. */
function localVersion(image: LocalGeneration, saved: readonly LocalGeneration[]): number {
  if (image.kind === 'generation') return 1
  const batches = saved.filter(
    (other) =>
      other.kind !== 'generation' &&
      (other.planIndex || 1) === (image.planIndex || 1) &&
      other.createdAt <= image.createdAt,
  )
  return 1 + new Set(batches.map(batchKey)).size
}

/** Images made together from one prompt. */
export function batchKey(image: LocalGeneration): string {
  return image.regenerationBatchId || image.id
}

/** The batch of a service image made again from a changed prompt; "" for any other image. */
export function promptRegenerationBatch(
  image: Pick<ImageVariant, 'generation_params_json'>,
): string {
  const made = image.generation_params_json
  return made?.workflow === PROMPT_REGENERATION ? (made.regeneration_batch_id?.trim() ?? '') : ''
}

export function variantKindLabel(image: DeliveredImage): string {
  if (promptRegenerationBatch(image)) return '提示词重生成'
  return image.source_variant_id ? '图片修改' : '初次生成'
}
