import type { RunStyle, StyleRun } from '../records/text-style'
import {
  applyStyleToRange,
  deleteFromStyleRuns,
  insertIntoStyleRuns,
  styleAtOffset,
} from './style-runs'

interface EditedRuns {
  styleRuns: StyleRun[]
  /**
   * The last characters that replaced others, with what was typed directly behind them. Its style is
   * for typing them anew after they were all deleted.
   */
  replacement: StyleRun | null
}

/**
 * Adapts the runs to an edit that replaces the characters of [start, end) by `count` others. Those
 * take the style of the first one replaced, and what is typed directly behind them continues it.
 */
export function replaceInStyleRuns(
  { styleRuns, replacement }: EditedRuns,
  start: number,
  end: number,
  count: number,
): EditedRuns {
  const remaining = deleteFromStyleRuns(styleRuns, start, end - start)
  const moved = insertIntoStyleRuns(remaining, start, count)
  const isContinued = replacement && replacement.start <= start && endOf(replacement) === end
  const continued = isContinued ? replacement : null
  const from = continued?.start ?? start
  if (count === 0) {
    return { styleRuns: moved, replacement: continued && { ...continued, length: start - from } }
  }
  const style = start < end ? styleAtOffset(styleRuns, start) : continuedStyle(styleRuns, continued)
  if (!style) return { styleRuns: moved, replacement: null }
  const textLength = Math.max(start + count, ...moved.map(endOf))
  return {
    styleRuns: applyStyleToRange(moved, start, start + count, style, textLength),
    replacement: { start: from, length: start + count - from, style },
  }
}

function continuedStyle(runs: StyleRun[], replacement: StyleRun | null): RunStyle | null {
  if (!replacement?.length) return replacement?.style ?? null
  return styleAtOffset(runs, endOf(replacement) - 1)
}

function endOf({ start, length }: StyleRun): number {
  return start + length
}
