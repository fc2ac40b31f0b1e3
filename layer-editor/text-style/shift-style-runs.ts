import type { StyleRun } from '../../engine/document/records/text-style'
import { deleteFromStyleRuns, insertIntoStyleRuns } from '../../engine/document/text/style-runs'

/** Keeps runs on their characters when a text is replaced by an edited version of it. */
export function shiftStyleRuns(runs: StyleRun[], before: string, after: string): StyleRun[] {
  const start = commonLength([...before], [...after])
  const suffix = commonLength([...before.slice(start)].reverse(), [...after.slice(start)].reverse())
  const remaining = deleteFromStyleRuns(runs, start, before.length - start - suffix)
  return insertIntoStyleRuns(remaining, start, after.length - start - suffix)
}

/** The code units in the common start of two code point lists: never half a surrogate pair. */
function commonLength(a: string[], b: string[]): number {
  const mismatch = a.findIndex((character, index) => character !== b[index])
  return (mismatch < 0 ? a : a.slice(0, mismatch)).join('').length
}
