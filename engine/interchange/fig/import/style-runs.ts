/*
 * Turns the per-character style ids of a text into runs of equal style, and converts single
 * override entries into run styles. The override table is converted first, then the id list is
 * walked once and refers to the converted styles by id. A run style holds just what differs from
 * the node, so fields without a value are left out. The font style and decoration helpers also
 * serve whole text nodes.
 */
import { definedEntries, isEmpty } from '../../../document/records/plain-data'
import type { RunStyle, StyleRun } from '../../../document/records/text-style'
import { parseFontStyleName } from '../../../document/text/font-style-name'
import type { NodeChange } from '../../kiwi/node-change'
import type { KiwiVector } from '../../kiwi/values'
import { importTextDecoration, oneOf } from '../values/enums'
import { importFontFeatures } from '../values/font-features'
import { importFontVariations } from '../values/font-variations'
import { nonEmpty } from '../values/non-empty'
import { importPaints } from '../values/paints'
import { letterSpacingToPixels, lineHeightToPixels } from '../values/text-metrics'

/**
 * The weight comes from the name parser, but italic is a plain search for the word in any case:
 * "Bold Italic" is italic, and an absent name is not.
 */
export function importFontStyle(styleName = ''): { fontWeight: number; italic: boolean } {
  return { fontWeight: parseFontStyleName(styleName).weight, italic: /italic/i.test(styleName) }
}

export function importStyleRuns({ textData, fontSize, size }: NodeChange): StyleRun[] {
  const { characterStyleIDs = [], styleOverrideTable = [] } = textData ?? {}
  const styles = new Map<number, RunStyle>()
  for (const entry of styleOverrideTable) {
    const style = importStyleOverride(entry, fontSize, size)
    // An entry without an id, with id 0 or without any style is dropped. Its characters then get
    // no run and keep the node's own style.
    if (entry.styleID && !isEmpty(style)) styles.set(entry.styleID, style)
  }
  // Runs come out in ascending order and without overlap, because the characters are visited in
  // order. Characters without a style leave gaps between them.
  const runs: StyleRun[] = []
  characterStyleIDs.forEach((id, index) => {
    const style = styles.get(id)
    if (!style) return
    // An equal previous id means that the last run ends just before this character, so there is a
    // run to extend. With ids 0, 5, 5, 0, 5 and a style for 5, the runs start at 1 with length 2
    // and at 4 with length 1.
    if (id === characterStyleIDs[index - 1]) runs.at(-1)!.length++
    else runs.push({ start: index, length: 1, style })
  })
  return runs
}

export function importStyleOverride(
  entry: NodeChange,
  nodeFontSize?: number,
  nodeSize?: KiwiVector,
): RunStyle {
  const { fontName, letterSpacing } = entry
  // The node's size is needed to convert spacing and line height to pixels when the entry has no
  // size of its own. The run itself stores `entry.fontSize`, so such a run goes on following the
  // node's size.
  const fontSize = entry.fontSize ?? nodeFontSize
  return definedEntries({
    ...(fontName && { fontFamily: fontName.family, ...importFontStyle(fontName.style) }),
    fontSize: entry.fontSize,
    fontVariations: nonEmpty(importFontVariations(entry)),
    fontFeatures: nonEmpty(importFontFeatures(entry)),
    letterSpacing: letterSpacing && letterSpacingToPixels(letterSpacing, fontSize),
    lineHeight: lineHeightToPixels(entry.lineHeight, fontSize) ?? undefined,
    ...importRunDecoration(entry, nodeSize),
    fills: nonEmpty(importPaints(entry.fillPaints, nodeSize)),
  })
}

/** Imports only the decoration fields that the change has. */
export function importRunDecoration(entry: NodeChange, nodeSize?: KiwiVector): RunStyle {
  // Absent fields must stay absent, since `importTextDecorationFields` spreads this over its
  // defaults and an undefined value would erase them.
  return definedEntries({
    textDecoration: entry.textDecoration ? importTextDecoration(entry.textDecoration) : undefined,
    textDecorationStyle: oneOf(entry.textDecorationStyle, ['SOLID', 'DOTTED', 'WAVY']),
    textDecorationThickness: entry.textDecorationThickness?.value,
    textUnderlineOffset: entry.textUnderlineOffset?.value,
    textDecorationSkipInk: entry.textDecorationSkipInk,
    textDecorationFills: nonEmpty(importPaints(entry.textDecorationFillPaints, nodeSize)),
  })
}
