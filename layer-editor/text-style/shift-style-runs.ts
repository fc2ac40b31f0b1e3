import type { StyleRun } from '../../engine/document/records/text-style'
import { deleteFromStyleRuns, insertIntoStyleRuns } from '../../engine/document/text/style-runs'
import { changedRange } from './changed-range'

/** Keeps runs on their characters when a text is replaced by an edited version of it. */
export function shiftStyleRuns(runs: StyleRun[], before: string, after: string): StyleRun[] {
  const { start, endBefore, endAfter } = changedRange(before, after)
  const remaining = deleteFromStyleRuns(runs, start, endBefore - start)
  return insertIntoStyleRuns(remaining, start, endAfter - start)
}
