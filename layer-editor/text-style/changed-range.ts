import type { TextRange } from './text-range'

/** Where two versions of a text differ: from `start` to an end in each of them. */
export interface ChangedRange {
  start: number
  endBefore: number
  endAfter: number
}

/**
 * Pass the `inserted` characters if they are known, because they may begin or end like those that
 * they replace.
 */
export function changedRange(before: string, after: string, inserted?: TextRange): ChangedRange {
  if (inserted) {
    const [start, endAfter] = inserted
    const endBefore = before.length - (after.length - endAfter)
    const edited = before.slice(0, start) + after.slice(...inserted) + before.slice(endBefore)
    if (start <= endBefore && edited === after) return { start, endBefore, endAfter }
  }
  const start = commonLength([...before], [...after])
  const suffix = commonLength([...before.slice(start)].reverse(), [...after.slice(start)].reverse())
  return { start, endBefore: before.length - suffix, endAfter: after.length - suffix }
}

/** The length of the common prefix in UTF-16 code units. It never splits a surrogate pair. */
function commonLength(a: string[], b: string[]): number {
  const mismatch = a.findIndex((character, index) => character !== b[index])
  return (mismatch < 0 ? a : a.slice(0, mismatch)).join('').length
}
