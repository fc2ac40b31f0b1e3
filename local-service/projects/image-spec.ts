/*
 * Turns image settings from a request body or a designer's defaults into one ImageSpec shape, and
 * derives from it the concrete size that plans carry. An absent spec is undefined, which
 * applyImageSpec takes as no change.
 */
import { IMAGE_DIMENSIONS_2K, type ImageDimensions, scaleToTier } from '../../contract/image-sizes'
import type { Designer } from '../designers/designer'
import { HttpError } from '../http/http-error'
import type { ImageSpec } from './project'

const TIERS = ['1K', '2K', '4K']
const RATIOS = ['auto', 'custom', ...Object.keys(IMAGE_DIMENSIONS_2K)]

/** Reads the tier, ratio and size from a request body, if it has them. */
export function readImageSpec(body: Record<string, unknown>): ImageSpec | undefined {
  const {
    image_resolution_tier: tier,
    image_aspect_ratio: ratio,
    image_width: width = null,
    image_height: height = null,
  } = body
  // Width and height alone don't make a spec: without a tier and a ratio they are ignored. If just
  // one of tier and ratio is sent, the check below rejects it.
  if (tier === undefined && ratio === undefined) return undefined
  // The ratio 'auto' allows no edges; the other ratios need both, as whole numbers from 1 to 8192.
  const fitting =
    TIERS.includes(tier as string) &&
    RATIOS.includes(ratio as string) &&
    (ratio === 'auto' ? width === null && height === null : isEdge(width) && isEdge(height))
  if (!fitting) throw new HttpError(400, 'INVALID_IMAGE_SPEC', '图片规格无效，请重新选择。')
  return {
    image_resolution_tier: tier,
    image_aspect_ratio: ratio,
    image_width: width,
    image_height: height,
  } as ImageSpec
}

function isEdge(value: unknown): boolean {
  return Number.isInteger(value) && (value as number) >= 1 && (value as number) <= 8192
}

export function designerImageSpec(designer: Designer): ImageSpec | undefined {
  if (!designer.default_image_resolution_tier) return undefined
  return {
    image_resolution_tier: designer.default_image_resolution_tier,
    image_aspect_ratio: designer.default_image_aspect_ratio ?? 'auto',
    image_width: designer.default_image_width ?? null,
    image_height: designer.default_image_height ?? null,
  }
}

/** The explicit size, or portrait 3:4 when the ratio is automatic. */
export function plannedSize(spec: ImageSpec): ImageDimensions {
  if (spec.image_width && spec.image_height) {
    return { width: spec.image_width, height: spec.image_height }
  }
  return scaleToTier(IMAGE_DIMENSIONS_2K['3:4'], spec.image_resolution_tier)
}

/**
 * Width comes first: a width of 768 and a height of 1024 give "768x1024".
 */
export function formatSize({ width, height }: ImageDimensions): string {
  return `${width}x${height}`
}
