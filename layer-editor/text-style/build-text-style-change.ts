/*
 * Turns a style edit into an update of node fields and style runs, which the caller has to apply.
 * Each changed field either becomes an override in the runs or is removed from them, and the runs
 * are then cut at line breaks. For a change of font size, that result can go through
 * `withScaledLineHeights`.
 */
import { definedEntries, keysOf } from '../../engine/document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../engine/document/records/scene-node'
import { copyStyleRuns, type StyleRun } from '../../engine/document/records/text-style'
import { applyStyleToRange, removeStyleFromRange } from '../../engine/document/text/style-runs'
import { DEFAULT_LINE_HEIGHT } from '../document/read-layer-node'
import { clampRange, type TextRange } from './text-range'
import { sameValue, type TextStyle } from './text-style-summary'

export type TextStyleUpdate = NodeChanges & { styleRuns: StyleRun[] }

/** The node update that gives a range, or the whole text, the changed style. */
export function buildTextStyleChange(
  node: SceneNode,
  range: TextRange,
  change: Partial<TextStyle>,
  wholeText: boolean,
): TextStyleUpdate {
  const { length } = node.text
  const [start, end] = wholeText ? [0, length] : clampRange(range, length)
  const fields = definedEntries(change)
  let runs = node.styleRuns
  for (const field of keysOf(fields)) {
    // Runs hold only what deviates from the node. If the node has size 20, setting 20 on a run of
    // size 10 removes the run's size instead of storing 20.
    runs =
      wholeText || sameValue(fields[field], node[field])
        ? removeStyleFromRange(runs, start, end, [field], length)
        : applyStyleToRange(runs, start, end, { [field]: fields[field] }, length)
  }
  return { ...(wholeText ? fields : {}), styleRuns: splitRunsAtLineBreaks(runs, node.text) }
}

export function splitRunsAtLineBreaks(runs: readonly StyleRun[], text: string): StyleRun[] {
  const pieces = runs.flatMap(({ start: runStart, length, style }) => {
    const [start, end] = clampRange([runStart, runStart + length], text.length)
    // Offsets in the slice need `start` added: a run over 1 to 5 of "ab\ncd" becomes "b" at 1 and
    // "cd" at 3.
    const lines = [...text.slice(start, end).matchAll(/[^\n\r]+/g)]
    return lines.map((line) => ({ start: start + line.index, length: line[0].length, style }))
  })
  return copyStyleRuns(pieces)
}

/** Completes an update of font sizes with line heights that keep the node's ratio. */
export function withScaledLineHeights(node: SceneNode, update: TextStyleUpdate): TextStyleUpdate {
  // Uses the node's values before the update: 24 / 20 gives 1.2, so size 30 gets line height 36. A
  // null line height counts as 0 and stays 0 at every size.
  const ratio = node.fontSize > 0 ? (node.lineHeight ?? 0) / node.fontSize : DEFAULT_LINE_HEIGHT
  const styleRuns = update.styleRuns.flatMap((run) => {
    // A run without a size of its own follows the node, as it does after a reload.
    const { lineHeight, ...style } = run.style
    if (style.fontSize) return { ...run, style: { ...style, lineHeight: ratio * style.fontSize } }
    // A run that only had a line height is empty now and is dropped.
    return keysOf(style).length > 0 ? { ...run, style } : []
  })
  return {
    ...update,
    ...(update.fontSize ? { lineHeight: ratio * update.fontSize } : {}),
    styleRuns,
  }
}
