import { keysOf } from '../records/plain-data'
import type { NodeChanges, SceneNode } from '../records/scene-node'
import type { CharacterStyle } from '../records/text-style'

export type FieldSet = ReadonlySet<keyof SceneNode>

export function touchesAny(changes: NodeChanges, fields: FieldSet): boolean {
  return keysOf(changes).some((field) => fields.has(field))
}

/** An update of these fields clears the absolute position cache. */
export const LAYOUT_AFFECTING_KEYS: FieldSet = new Set([
  'x',
  'y',
  'width',
  'height',
  'rotation',
  'flipX',
  'flipY',
  'layoutMode',
  'layoutDirection',
  'itemSpacing',
  'counterAxisSpacing',
  'paddingLeft',
  'paddingRight',
  'paddingTop',
  'paddingBottom',
  'primaryAxisAlign',
  'counterAxisAlign',
  'counterAxisAlignContent',
  'layoutWrap',
  'primaryAxisSizing',
  'counterAxisSizing',
  'layoutPositioning',
  'layoutGrow',
  'layoutAlignSelf',
  'strokesIncludedInLayout',
  'horizontalConstraint',
  'verticalConstraint',
  'gridTemplateColumns',
  'gridTemplateRows',
  'gridColumnGap',
  'gridRowGap',
  'gridPosition',
  'minWidth',
  'maxWidth',
  'minHeight',
  'maxHeight',
])

/** A preview update of these fields clears the absolute position cache. */
export const PREVIEW_LAYOUT_KEYS: FieldSet = new Set([
  'x',
  'y',
  'width',
  'height',
  'rotation',
  'flipX',
  'flipY',
  'parentId',
  'childIds',
  'layoutMode',
  'layoutDirection',
  'layoutWrap',
  'primaryAxisSizing',
  'counterAxisSizing',
  'itemSpacing',
  'counterAxisSpacing',
  'paddingTop',
  'paddingRight',
  'paddingBottom',
  'paddingLeft',
  'layoutGrow',
  'layoutAlignSelf',
  'layoutPositioning',
  'minWidth',
  'maxWidth',
  'minHeight',
  'maxHeight',
  'visible',
  'text',
  'fontSize',
  'lineHeight',
  'letterSpacing',
  'styleRuns',
  'textAutoResize',
])

type TextData = 'picture' | 'glyphs' | 'shared style' | 'width'

/** What a change of each style field invalidates. The compiler asks for an entry for a new field. */
const DATA_BY_STYLE_FIELD: Readonly<Record<keyof CharacterStyle, readonly TextData[]>> = {
  fontFamily: ['picture', 'glyphs', 'shared style', 'width'],
  fontWeight: ['picture', 'glyphs', 'shared style', 'width'],
  italic: ['picture', 'glyphs', 'shared style', 'width'],
  fontSize: ['picture', 'glyphs', 'shared style', 'width'],
  letterSpacing: ['picture', 'glyphs', 'shared style', 'width'],
  lineHeight: ['picture', 'glyphs', 'shared style'],
  fontFeatures: ['picture', 'glyphs', 'shared style', 'width'],
  fontVariations: ['picture', 'glyphs', 'width'],
  textLanguage: ['picture', 'glyphs'],
  textDecoration: ['picture', 'shared style'],
  textDecorationStyle: ['picture'],
  textDecorationThickness: ['picture'],
  textDecorationSkipInk: ['picture'],
  textUnderlineOffset: ['picture'],
  textDecorationFills: ['picture'],
  fills: ['picture'],
}

function styleFieldsOf(data: TextData): (keyof CharacterStyle)[] {
  return keysOf(DATA_BY_STYLE_FIELD).filter((field) => DATA_BY_STYLE_FIELD[field].includes(data))
}

/** Changing these fields invalidates a text's `textPicture`. */
export const TEXT_PICTURE_KEYS: FieldSet = new Set([
  ...styleFieldsOf('picture'),
  'text',
  'textAlignHorizontal',
  'textDirection',
  'textAlignVertical',
  'textCase',
  'styleRuns',
  'width',
  'height',
])

/** Changing these fields invalidates a text's imported glyph outlines. */
export const GLYPH_AFFECTING_KEYS: FieldSet = new Set([
  ...styleFieldsOf('glyphs'),
  'text',
  'textDirection',
  'textCase',
  'styleRuns',
])

/** Changing these fields detaches a text from its shared text style. */
export const TEXT_STYLE_KEYS: FieldSet = new Set([...styleFieldsOf('shared style'), 'textCase'])

/** Changing these fields refits the width of an auto-sizing text. */
export const TEXT_WIDTH_KEYS: FieldSet = new Set([
  ...styleFieldsOf('width'),
  'text',
  'styleRuns',
  'textAutoResize',
])

/** Changing these fields refits the box of an auto-sizing text. */
export const TEXT_MEASURE_KEYS: FieldSet = new Set([
  ...TEXT_WIDTH_KEYS,
  'lineHeight',
  'width',
  'maxLines',
])
