import { keysOf } from '../records/plain-data'
import type { NodeChanges, SceneNode } from '../records/scene-node'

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

/** Changing these fields invalidates a text's `textPicture`. */
export const TEXT_PICTURE_KEYS: FieldSet = new Set([
  'text',
  'fontSize',
  'fontFamily',
  'fontWeight',
  'italic',
  'textAlignHorizontal',
  'textDirection',
  'textAlignVertical',
  'lineHeight',
  'letterSpacing',
  'textDecoration',
  'textCase',
  'styleRuns',
  'fills',
  'width',
  'height',
])

/** Changing these fields invalidates a text's imported glyph outlines. */
export const GLYPH_AFFECTING_KEYS: FieldSet = new Set([
  'text',
  'fontSize',
  'fontFamily',
  'fontWeight',
  'italic',
  'textDirection',
  'lineHeight',
  'letterSpacing',
  'textCase',
  'styleRuns',
])

/** Changing these fields detaches a text from its shared text style. */
export const TEXT_STYLE_KEYS: FieldSet = new Set([
  'fontFamily',
  'fontWeight',
  'italic',
  'fontSize',
  'lineHeight',
  'letterSpacing',
  'textDecoration',
  'textCase',
  'fontFeatures',
])

/** Changing these fields refits the width of an auto-sizing text. */
export const TEXT_WIDTH_KEYS: FieldSet = new Set([
  'text',
  'fontSize',
  'fontFamily',
  'fontWeight',
  'italic',
  'letterSpacing',
  'styleRuns',
  'fontVariations',
  'fontFeatures',
  'textAutoResize',
])

/** Changing these fields refits the box of an auto-sizing text. */
export const TEXT_MEASURE_KEYS: FieldSet = new Set([
  ...TEXT_WIDTH_KEYS,
  'lineHeight',
  'width',
  'maxLines',
])
