import { copyPaints, type FillPaint } from './paint'
import { copyEntries } from './plain-data'

export const defaultFontFamily = 'Inter'
export const defaultFontSize = 14
export const defaultFontWeight = 400

export type TextAlignHorizontal = 'LEFT' | 'CENTER' | 'RIGHT' | 'JUSTIFIED'
export type TextAlignVertical = 'TOP' | 'CENTER' | 'BOTTOM'
export type TextAutoResize = 'NONE' | 'WIDTH_AND_HEIGHT' | 'HEIGHT' | 'TRUNCATE'
export type TextDirection = 'AUTO' | 'LTR' | 'RTL'
export type TextCase = 'ORIGINAL' | 'UPPER' | 'LOWER' | 'TITLE'
export type TextDecoration = 'NONE' | 'UNDERLINE' | 'STRIKETHROUGH'
export type TextDecorationStyle = 'SOLID' | 'WAVY' | 'DOTTED'

export interface FontVariation {
  /** A four-letter tag or an axis name. */
  axis: string
  value: number
}

export interface FontFeature {
  /** The OpenType feature tag, as four uppercase letters. */
  tag: string
  enabled: boolean
}

/** The node fields that a style run can override. Lengths are in pixels. */
export interface CharacterStyle {
  fontFamily: string
  fontWeight: number
  italic: boolean
  fontSize: number
  letterSpacing: number
  /** Null means an automatic line height. */
  lineHeight: number | null
  textDecoration: TextDecoration
  textDecorationStyle: TextDecorationStyle
  textDecorationThickness: number | null
  textDecorationSkipInk: boolean
  textUnderlineOffset: number | null
  textDecorationFills: FillPaint[]
  fills: FillPaint[]
  fontVariations: FontVariation[]
  fontFeatures: FontFeature[]
  textLanguage: string | null
}

/** An absent field falls back to the node's value. */
export type RunStyle = Partial<CharacterStyle>

/** `start` and `length` count UTF-16 code units. */
export interface StyleRun {
  start: number
  length: number
  style: RunStyle
}

/** A glyph outline kept from an imported file, placed in the text box. */
export interface DerivedTextGlyph {
  commandsBlob: Uint8Array
  x: number
  y: number
  fontSize: number
}

function copyRunStyle(style: RunStyle): RunStyle {
  const copy = { ...style }
  if (style.fills) copy.fills = copyPaints(style.fills)
  if (style.textDecorationFills) copy.textDecorationFills = copyPaints(style.textDecorationFills)
  if (style.fontVariations) copy.fontVariations = copyEntries(style.fontVariations)
  if (style.fontFeatures) copy.fontFeatures = copyEntries(style.fontFeatures)
  return copy
}

export function copyStyleRuns(runs: readonly StyleRun[]): StyleRun[] {
  return runs.map((run) => ({ ...run, style: copyRunStyle(run.style) }))
}

export function copyDerivedTextGlyphs(glyphs: readonly DerivedTextGlyph[]): DerivedTextGlyph[] {
  return glyphs.map((glyph) => ({ ...glyph, commandsBlob: new Uint8Array(glyph.commandsBlob) }))
}
