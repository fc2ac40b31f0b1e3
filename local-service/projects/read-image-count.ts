/*
 * Accepts 'auto' or a whole number from 1 to the configured maximum and throws a 400 for other
 * values. Nothing is converted, so the string "4" is rejected.
 */
import { HttpError } from '../http/http-error'
import type { Settings } from '../records/settings'

export function readImageCount(value: unknown, { capabilities }: Settings): number | 'auto' {
  if (value === 'auto') return value
  const count = value as number
  if (Number.isInteger(count) && count >= 1 && count <= capabilities.max_image_count) return count
  throw new HttpError(
    400,
    'IMAGE_COUNT_INVALID',
    `图片张数应在 1 到 ${capabilities.max_image_count} 之间。`,
  )
}
