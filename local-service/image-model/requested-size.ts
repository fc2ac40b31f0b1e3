/*
 * Turns an untyped size value into pixel dimensions, and rejects an unreadable or out-of-range one
 * with a 400 error. revisedSize builds on requestedSize: it returns an explicit size as it is, and
 * otherwise uses only the area of the result, spread over the source's proportions.
 */
import {
  IMAGE_DIMENSIONS_2K,
  type ImageDimensions,
  type ImageResolutionTier,
  scaleToTier,
} from '../../contract/image-sizes'
import { HttpError } from '../http/http-error'

const MAX_EDGE = 8192

/** Parses "1024x1536" or a tier such as "2K". Defaults to 1024 × 1024. */
export function requestedSize(size: unknown): ImageDimensions {
  if (!size) return { width: 1024, height: 1024 }
  const text = String(size)
  if (/^[124]K$/.test(text)) {
    return scaleToTier(IMAGE_DIMENSIONS_2K['3:4'], text as ImageResolutionTier)
  }
  // Text that doesn't match yields no captures, so both edges default to 0 and the range check
  // below rejects it.
  const [, width = 0, height = 0] = /^(\d+)x(\d+)$/.exec(text)?.map(Number) ?? []
  if (width < 1 || height < 1 || width > MAX_EDGE || height > MAX_EDGE) {
    throw new HttpError(400, 'invalid_size', `invalid size ${text}`)
  }
  return { width, height }
}

/** An explicit size, or the source's proportions at the requested or default resolution. */
export function revisedSize(size: unknown, source: ImageDimensions): ImageDimensions {
  const requested = requestedSize(size)
  if (String(size).includes('x')) return requested
  // The square root turns an area ratio into an edge ratio. A 2000x1000 source against 1024x1024
  // gives about 0.724, hence 1448x724.
  const scale = Math.sqrt((requested.width * requested.height) / (source.width * source.height))
  // Without a requested size the source may shrink but is not enlarged.
  const factor = size ? scale : Math.min(1, scale)
  return { width: Math.round(source.width * factor), height: Math.round(source.height * factor) }
}
