/*
 * Edits the style runs that override parts of a text. Restyling a range expands the runs to one
 * style per character, changes those in the range and compacts the result into sorted, merged
 * runs. Insertions, deletions and text edits only move run bounds and don't merge neighbors. The
 * input runs are left unmodified.
 */
import { keysOf, omitKeys } from '../records/plain-data'
import type { RunStyle, StyleRun } from '../records/text-style'

/** Lists such as `fills` compare by identity. */
function isSameStyle(a: RunStyle, b: RunStyle): boolean {
  const keys = keysOf(a)
  return keys.length === keysOf(b).length && keys.every((key) => key in b && a[key] === b[key])
}

/** One style for each character; where runs overlap, later ones win field by field. */
function expandRuns(runs: readonly StyleRun[], textLength: number): RunStyle[] {
  // All entries share one empty object, so restyling must replace an entry and never mutate it.
  const styles = new Array<RunStyle>(textLength).fill({})
  for (const { start, length, style } of runs) {
    restyleRange(styles, start, start + length, (current) => ({ ...current, ...style }))
  }
  return styles
}

function restyleRange(
  styles: RunStyle[],
  start: number,
  end: number,
  restyle: (style: RunStyle) => RunStyle,
): void {
  // Clamping cuts off whatever part of a range lies outside the text.
  for (let index = Math.max(0, start); index < Math.min(end, styles.length); index++) {
    styles[index] = restyle(styles[index]!)
  }
}

function compactStyles(styles: readonly RunStyle[]): StyleRun[] {
  const runs: StyleRun[] = []
  for (const [index, style] of styles.entries()) {
    const last = runs.at(-1)
    // An unstyled character starts no run, and the gap it leaves keeps equal styles on both sides
    // apart.
    if (last && last.start + last.length === index && isSameStyle(last.style, style)) last.length++
    else if (keysOf(style).length > 0) runs.push({ start: index, length: 1, style })
  }
  return runs
}

export function styleAtOffset(runs: readonly StyleRun[], offset: number): RunStyle {
  // The first matching run wins, so overlapping runs would read differently here than in
  // `expandRuns`.
  return runs.find((run) => run.start <= offset && offset < run.start + run.length)?.style ?? {}
}

/** Merges the style over the characters of [start, end). */
export function applyStyleToRange(
  runs: readonly StyleRun[],
  start: number,
  end: number,
  style: RunStyle,
  textLength: number,
): StyleRun[] {
  const styles = expandRuns(runs, textLength)
  restyleRange(styles, start, end, (current) => ({ ...current, ...style }))
  return compactStyles(styles)
}

export function removeStyleFromRange(
  runs: readonly StyleRun[],
  start: number,
  end: number,
  fields: readonly (keyof RunStyle)[],
  textLength: number,
): StyleRun[] {
  const styles = expandRuns(runs, textLength)
  restyleRange(styles, start, end, (current) => omitKeys(current, fields))
  return compactStyles(styles)
}

/** Inserted text takes a run's style only when it lands strictly inside the run. */
export function insertIntoStyleRuns(
  runs: readonly StyleRun[],
  offset: number,
  count: number,
): StyleRun[] {
  return runs.map((run) => {
    // For a run over [2, 5), inserting at 2 moves it, at 3 lengthens it, and at 5 leaves it alone.
    if (run.start >= offset) return { ...run, start: run.start + count }
    return offset < run.start + run.length ? { ...run, length: run.length + count } : run
  })
}

export function deleteFromStyleRuns(
  runs: readonly StyleRun[],
  start: number,
  count: number,
): StyleRun[] {
  // Offsets inside the deleted range collapse to its start. Deleting two characters at 3 turns [2,
  // 6) into [2, 4), while [3, 5) becomes empty and is dropped.
  const afterDeletion = (offset: number) =>
    offset <= start ? offset : Math.max(start, offset - count)
  return runs.flatMap((run) => {
    const newStart = afterDeletion(run.start)
    const length = afterDeletion(run.start + run.length) - newStart
    return length > 0 ? [{ ...run, start: newStart, length }] : []
  })
}

/** Keeps the runs on their characters when the text before them was edited. */
export function followTextEdit(
  runs: readonly StyleRun[],
  before: string,
  after: string,
): StyleRun[] {
  const growth = after.length - before.length
  let unchangedStart = before.length
  // Walks back over the common ending. From "abcd" to "abXcd" it stops at 2, so runs starting
  // there or later move by 1. The lower bound keeps the index into `after` from going negative
  // when the text shrinks.
  while (
    unchangedStart > Math.max(0, -growth) &&
    before[unchangedStart - 1] === after[unchangedStart - 1 + growth]
  )
    unchangedStart--
  return runs.map((run) =>
    run.start >= unchangedStart ? { ...run, start: run.start + growth } : run,
  )
}
