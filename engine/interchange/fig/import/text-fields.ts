/*
 * Builds the text fields of a node from its change, with a default for whatever the file leaves
 * out. Character runs and decorations come from the style run importer, and glyph outlines are
 * looked up in the file's blobs. Much of the care goes into the sizing mode: a text stored with a
 * fixed size may carry its real mode in plugin data, and `isAutoSizedFigText` detects texts whose
 * fixed box merely equals their content. Both checks compare sizes with the same tolerance.
 */
import type { NodeChanges } from '../../../document/records/scene-node'
import {
  type DerivedTextGlyph,
  defaultFontFamily,
  defaultFontSize,
  type RunStyle,
} from '../../../document/records/text-style'
import type { Blobs, NodeChange } from '../../kiwi/node-change'
import type { DerivedTextData } from '../../kiwi/values'
import {
  importLeadingTrim,
  importStackMode,
  importTextAlignVertical,
  importTextCase,
  importTextTruncation,
  oneOf,
} from '../values/enums'
import { importFontFeatures } from '../values/font-features'
import { importFontVariations } from '../values/font-variations'
import { getOwnPluginData } from '../values/plugin-data'
import { importLineHeight, letterSpacingToPixels } from '../values/text-metrics'
import { importFontStyle, importRunDecoration, importStyleRuns } from './style-runs'

/**
 * The largest difference, included, at which two lengths still count as equal.
 */
const SIZE_TOLERANCE = 0.5

export function importTextFields(change: NodeChange, blobs: Blobs): NodeChanges {
  // The size that the file's own text layout produced. Without it, the derived layout is null.
  const layoutSize = change.derivedTextData?.layoutSize
  return {
    text: change.textData?.characters ?? '',
    fontSize: change.fontSize ?? defaultFontSize,
    fontFamily: change.fontName?.family ?? defaultFontFamily,
    ...importFontStyle(change.fontName?.style),
    textAlignHorizontal: importTextAlignHorizontal(change.textAlignHorizontal),
    textAlignVertical: importTextAlignVertical(change.textAlignVertical),
    textAutoResize: importTextAutoResize(copiedAutoResize(change) ?? change.textAutoResize),
    textCase: importTextCase(change.textCase),
    leadingTrim: importLeadingTrim(change.leadingTrim),
    ...importTextDecorationFields(change),
    lineHeight: importLineHeight(change),
    letterSpacing: letterSpacingToPixels(change.letterSpacing, change.fontSize),
    maxLines: change.maxLines ?? null,
    styleRuns: importStyleRuns(change),
    fontVariations: importFontVariations(change),
    fontFeatures: importFontFeatures(change),
    textTruncation: importTextTruncation(change.textTruncation),
    textDirection: oneOf(getOwnPluginData(change, 'textDirection'), ['LTR', 'RTL']) ?? 'AUTO',
    figmaDerivedLayout: layoutSize ? { width: layoutSize.x, height: layoutSize.y } : null,
    figmaDerivedTextGlyphs: importDerivedGlyphs(change.derivedTextData, blobs),
  }
}

/**
 * Our clipboard data stores every text with a fixed size, and its own sizing mode beside it. That
 * mode no longer applies once another application has resized the text.
 */
function copiedAutoResize(change: NodeChange): string | undefined {
  // The value holds a mode, a width and a height separated by spaces, such as "HEIGHT 120 40".
  const [mode, width, height] = getOwnPluginData(change, 'textAutoResize')?.split(' ') ?? []
  const { textAutoResize, size } = change
  // Without plugin data, `Number(undefined)` is NaN, which equals nothing, so the text counts as
  // resized and the stored mode stands.
  const isResized = !nearlyEqual(size?.x, Number(width)) || !nearlyEqual(size?.y, Number(height))
  // With "HEIGHT 120 40", a fixed text of 120.3 by 40 gets HEIGHT back. At 130 by 40 it was
  // resized, and the caller falls back to the stored NONE.
  return textAutoResize === 'NONE' && !isResized ? mode : undefined
}

export function importTextAlignHorizontal(value: string | undefined) {
  return oneOf(value, ['CENTER', 'RIGHT', 'JUSTIFIED']) ?? 'LEFT'
}

export function importTextAutoResize(value: string | undefined) {
  return oneOf(value, ['WIDTH_AND_HEIGHT', 'HEIGHT', 'TRUNCATE']) ?? 'NONE'
}

/**
 * Gives a complete set, unlike `importRunDecoration`, whose result goes last so that the change's
 * own fields replace these defaults.
 */
export function importTextDecorationFields(change: NodeChange): RunStyle {
  return {
    textDecoration: 'NONE',
    textDecorationStyle: 'SOLID',
    textDecorationThickness: null,
    textUnderlineOffset: null,
    textDecorationSkipInk: true,
    textDecorationFills: [],
    ...importRunDecoration(change, change.size),
  }
}

export function importDerivedGlyphs(
  data: DerivedTextData | undefined,
  blobs: Blobs,
): DerivedTextGlyph[] {
  // A glyph without a blob index gets -1, which finds no blob.
  return (data?.glyphs ?? []).flatMap(({ commandsBlob: index = -1, position, fontSize }) => {
    const commandsBlob = blobs[index]
    // A glyph without an outline is dropped, so the result can be shorter than the stored list and
    // its indexes don't match the stored ones.
    if (!commandsBlob) return []
    const { x = 0, y = 0 } = position ?? {}
    return [{ commandsBlob, x, y, fontSize: fontSize ?? defaultFontSize }]
  })
}

/**
 * An undefined length counts as 0, but NaN makes the result false. 100 and 100.5 are equal, 100
 * and 100.6 are not.
 */
export function nearlyEqual(a = 0, b = 0): boolean {
  return Math.abs(a - b) <= SIZE_TOLERANCE
}

/** Whether a text in an auto layout is stored with a fixed size that exactly fits its content. */
export function isAutoSizedFigText(change: NodeChange, parent: NodeChange | undefined): boolean {
  const { size, textData, derivedTextData } = change
  const layoutSize = derivedTextData?.layoutSize
  if (change.type !== 'TEXT' || change.textAutoResize !== 'NONE') return false
  // The mode from the plugin data already decides the sizing of this text, so it must not be
  // judged by its box as well.
  if (copiedAutoResize(change)) return false
  // A missing parent, a parent without auto layout and an empty text all rule it out.
  if (importStackMode(parent?.stackMode) === 'NONE' || !textData?.characters) return false
  if (!size || !layoutSize) return false
  // Both axes must fit: a box of 100.3 by 20 around a content of 100 by 20 passes, one of 140 by
  // 20 doesn't.
  return nearlyEqual(size.x, layoutSize.x) && nearlyEqual(size.y, layoutSize.y)
}
