/*
 * Serializes the text side of a node: its font, paragraph settings, characters and styled runs.
 * Runs become one style id per character plus a table of distinct styles, where id 0 stands for
 * the node's own style. Node and runs share the code for decorations and font names. Fields that
 * come out undefined are dropped at the end, so a missing field means that there was nothing to
 * write.
 */
import type { SceneGraph } from '../../../../document/graph/scene-graph'
import { definedEntries } from '../../../../document/records/plain-data'
import type { Size } from '../../../../document/records/point'
import type { SceneNode } from '../../../../document/records/scene-node'
import type { RunStyle } from '../../../../document/records/text-style'
import { resolveCharacterStyle } from '../../../../fonts/node-fonts'
import type { NodeChange, TextData } from '../../../kiwi/node-change'
import { oneOf } from '../../values/enums'
import { exportFontFeatures } from '../../values/font-features'
import { variationToKiwi } from '../../values/font-variations'
import { nonEmpty } from '../../values/non-empty'
import { fillToKiwiPaint } from '../../values/paints'
import { setOwnPluginData } from '../../values/plugin-data'
import { toPixelNumber } from '../../values/text-metrics'
import type { FigExportContext } from '../export-context'
import { flexParentOf } from '../layout-props'
import { buildExportDerivedTextData } from './derived-text-data'
import { toFontName } from './font-names'

export function serializeTextProps(context: FigExportContext, node: SceneNode): NodeChange {
  // The plugin data is set on the node itself, so serializing has a side effect on it.
  setOwnPluginData(node, 'textDirection', node.textDirection)
  // The exported resize mode can differ from the node's, so the node's own mode is kept here along
  // with its size, as in "HEIGHT 120 40".
  setOwnPluginData(node, 'textAutoResize', `${node.textAutoResize} ${node.width} ${node.height}`)
  const { fontDigestMap } = context
  // The node can ask for truncation in two ways, and both end up in the one `textTruncation`
  // field.
  const isTruncated = node.textTruncation === 'ENDING' || node.textAutoResize === 'TRUNCATE'
  // The order of the keys matters: `textDecoration` and `textDecorationStyle` follow the spread,
  // so their restricted values replace the ones that `serializeRunDecoration` passes through.
  // Derived text is written only if the context has a digest map.
  const change: NodeChange = {
    fontSize: node.fontSize,
    fontName: toFontName(node),
    fontVersion: '',
    fontVariations: nonEmpty(node.fontVariations.map(variationToKiwi)),
    fontVariantCommonLigatures: true,
    fontVariantContextualLigatures: true,
    textData: buildTextData(node),
    derivedTextData: fontDigestMap && buildExportDerivedTextData(context, node, fontDigestMap),
    textAutoResize: exportTextAutoResize(context.graph, node),
    textAlignHorizontal: node.textAlignHorizontal,
    textAlignVertical: node.textAlignVertical,
    textUserLayoutVersion: 4,
    textExplicitLayoutVersion: 1,
    textBidiVersion: 1,
    emojiImageSet: 'APPLE',
    textCase: node.textCase === 'ORIGINAL' ? undefined : node.textCase,
    textTruncation: isTruncated ? 'ENDING' : undefined,
    maxLines: node.maxLines ?? undefined,
    leadingTrim: oneOf(node.leadingTrim, ['CAP_HEIGHT']),
    lineHeight: toPixelNumber(node.lineHeight),
    letterSpacing: toPixelNumber(node.letterSpacing),
    ...serializeRunDecoration(node, node),
    textDecoration: oneOf(node.textDecoration, ['UNDERLINE', 'STRIKETHROUGH']),
    textDecorationStyle: oneOf(node.textDecorationStyle, ['DOTTED', 'WAVY']),
  }
  exportFontFeatures(change, node.fontFeatures)
  return definedEntries(change)
}

export function exportTextAutoResize(graph: SceneGraph, node: SceneNode): string {
  // A text without a source id inside a flex parent is written as "HEIGHT", whatever its own mode
  // is.
  if (!node.source.id && flexParentOf(graph, node)) return 'HEIGHT'
  // The format truncates through `textTruncation`.
  return node.textAutoResize === 'TRUNCATE' ? 'NONE' : node.textAutoResize
}

export function buildTextData(node: SceneNode): TextData {
  // Each newline starts another entry, and an empty text still has one.
  const lines = node.text.split('\n').map(() => ({ lineType: 'PLAIN' }))
  if (node.styleRuns.length === 0) return { characters: node.text, lines }
  const { characterStyleIDs, styles } = styleRunsToCharacterIds(node)
  // The table's ids start at 1 because 0 marks characters without a run.
  const styleOverrideTable = styles.map((style, at) => serializeStyleOverride(node, style, at + 1))
  return { characters: node.text, characterStyleIDs, styleOverrideTable, lines }
}

/** The style with id n is `styles[n - 1]`. */
export function styleRunsToCharacterIds({ text, styleRuns }: SceneNode) {
  const characterStyleIDs = new Array<number>(text.length).fill(0)
  const styles: RunStyle[] = []
  const idsByJson = new Map<string, number>()
  for (const { start, length, style } of styleRuns) {
    const json = JSON.stringify(style)
    // `push` returns the new length, which is the id of the style just added. In "abcdef", runs of
    // style A at 0 to 2 and 3 to 5 and of style B at 5 to 6 give the ids 1, 1, 0, 1, 1, 2 and the
    // styles A, B.
    const id = idsByJson.get(json) ?? styles.push(style)
    idsByJson.set(json, id)
    // `fill` counts negative offsets from the end, so a run that starts at -2 with length 3 is
    // clamped to cover just the first character. Where runs overlap, the later one wins.
    characterStyleIDs.fill(id, Math.max(start, 0), Math.max(start + length, 0))
  }
  return { characterStyleIDs, styles }
}

export function serializeStyleOverride(
  node: SceneNode,
  style: RunStyle,
  styleID: number,
): NodeChange {
  // The font name joins family, weight and slant, so it is resolved against the node even if the
  // run sets just one of them. The other fields hold only what the run sets.
  const entry: NodeChange = {
    styleID,
    fontName: toFontName(resolveCharacterStyle(node, style)),
    fontSize: style.fontSize,
    fontVariations: nonEmpty(style.fontVariations?.map(variationToKiwi)),
    letterSpacing: toPixelNumber(style.letterSpacing),
    lineHeight: toPixelNumber(style.lineHeight),
    ...serializeRunDecoration(style, node),
    fillPaints: nonEmpty(style.fills?.map((fill) => fillToKiwiPaint(fill, node))),
  }
  exportFontFeatures(entry, style.fontFeatures ?? [])
  return definedEntries(entry)
}

/**
 * The node's size goes to the paint conversion for runs too, since a run has no size of its own.
 */
export function serializeRunDecoration(style: RunStyle, nodeSize: Size): NodeChange {
  return {
    textDecoration: style.textDecoration,
    textDecorationStyle: style.textDecorationStyle,
    textDecorationThickness: toPixelNumber(style.textDecorationThickness),
    textUnderlineOffset: toPixelNumber(style.textUnderlineOffset),
    textDecorationSkipInk: style.textDecorationSkipInk,
    textDecorationFillPaints: nonEmpty(
      style.textDecorationFills?.map((fill) => fillToKiwiPaint(fill, nodeSize)),
    ),
  }
}
