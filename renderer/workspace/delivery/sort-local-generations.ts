/*
 * Orders local generations by their parsed creation time, returning a new array and leaving the
 * input untouched.
 */
import type { LocalGeneration } from '../../../contract/local-images'
import { parseServerTime } from '../records/parse-server-time'

/** Earliest first. */
export function sortLocalGenerationsByTime(images: readonly LocalGeneration[]): LocalGeneration[] {
  return images.toSorted(
    (one, other) => parseServerTime(one.createdAt) - parseServerTime(other.createdAt),
  )
}
