import type { LocalGeneration } from '../../../contract/local-images'
import { parseServerTime } from '../../api/records/parse-server-time'

/** A copy, earliest first; equal times keep their order. */
export function sortLocalGenerationsByTime(
  generations: readonly LocalGeneration[],
): LocalGeneration[] {
  return generations.toSorted(
    (one, other) => parseServerTime(one.createdAt) - parseServerTime(other.createdAt),
  )
}
