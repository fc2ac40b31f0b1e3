/*
 * Copies the values of the shared styles that a change refers to onto the change itself,
 * overwriting what it held. It modifies its argument, so callers that need the original must pass
 * a copy. Paint, effect and grid styles come first, then the text style with its own rules.
 */
import { definedEntries, pickKeys } from '../../../document/records/plain-data'
import type { NodeChange } from '../../kiwi/node-change'
import type { AssetReference } from '../../kiwi/values'
import { type AssetKeyMap, resolveVariableRef } from '../values/asset-keys'
import type { ChangeMap } from './change-maps'

const TEXT_STYLE_FIELDS = [
  'fontSize',
  'fontName',
  'lineHeight',
  'letterSpacing',
  'textCase',
] as const

/** Assigns the referenced styles' values to the change. Arrays are shared, not copied. */
export function applySharedStyles(
  changeMap: ChangeMap,
  change: NodeChange,
  assetKeyMap?: AssetKeyMap,
): void {
  // A reference to a style of another type is ignored, so the change keeps its own values. Strokes
  // look for a 'FILL' style too and take its `fillPaints`.
  function findStyle(reference: AssetReference | undefined, styleType: string) {
    const style = changeMap.get(resolveVariableRef(reference, assetKeyMap) ?? '')
    return style?.styleType === styleType ? style : undefined
  }
  Object.assign(
    change,
    definedEntries({
      fillPaints: findStyle(change.styleIdForFill, 'FILL')?.fillPaints,
      strokePaints: findStyle(change.styleIdForStrokeFill, 'FILL')?.fillPaints,
      effects: findStyle(change.styleIdForEffect, 'EFFECT')?.effects,
      layoutGrids: findStyle(change.styleIdForGrid, 'GRID')?.layoutGrids,
    }),
  )
  const textStyle = findStyle(change.styleIdForText, 'TEXT')
  if (textStyle?.type !== 'TEXT') return
  Object.assign(change, definedEntries(pickKeys(textStyle, TEXT_STYLE_FIELDS)))
  // Assigned outside `definedEntries` on purpose of effect: a text style without a decoration
  // clears the one that the change had.
  change.textDecoration = textStyle.textDecoration
}
