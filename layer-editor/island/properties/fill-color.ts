/*
 * Reads and writes the fill color of a layer or of the text range selected in it. `fillControl`
 * and `setFillColor` share the same test for layers with a fill color and the same choice of
 * current fills, so the picker is offered for the layers that accept a color. Text changes go
 * through the text style code, which can limit them to a range, and other layers are edited
 * directly.
 */
import { opaqueBlack } from '../../../engine/document/records/color'
import type { FillPaint } from '../../../engine/document/records/paint'
import type { SceneNode, SceneNodeType } from '../../../engine/document/records/scene-node'
import { findImageFill } from '../../document/image-fill'
import { colorFill, paintColor } from '../../document/layer-color'
import { fromPickerColor, type PickerColor, toPickerColor } from '../../text-style/picker-color'
import { rangeSolidFills } from '../../text-style/text-style-summary'
import type { Island } from '../island'
import { selectedNode } from '../selection'
import { applyTextStyle } from '../text/apply-text-style'
import { textSelectionInfo } from '../text/text-selection-info'
import { type EditOptions, editableLayer, editLayer } from './edit-layer'

const FILLED_TYPES: readonly SceneNodeType[] = ['TEXT', 'RECTANGLE', 'ELLIPSE', 'VECTOR']
const UNDO_LABEL = '修改填充颜色'

export interface FillControl extends PickerColor {
  /** The colors of a text range that has several fills; null otherwise. */
  mixedColors: PickerColor[] | null
}

/** What the fill picker shows for the selected layer; null when it has no such control. */
export function fillControl(island: Island): FillControl | null {
  const node = selectedNode(island)
  if (!node || !hasFillColor(island, node)) return null
  // Without a solid fill the picker shows opaque black.
  const color = fillToPickerColor(currentFills(island, node).find(({ type }) => type === 'SOLID'))
  const info = textSelectionInfo(island, node)
  if (!info?.summary.fills.mixed) return { ...color, mixedColors: null }
  const rangeColors = rangeSolidFills(node, info.range).map(fillToPickerColor)
  // A mixed range without solid fills falls back to the single color, so the list is never empty.
  return { ...color, mixedColors: rangeColors.length > 0 ? rangeColors : [color] }
}

export function setFillColor(island: Island, color: PickerColor, options?: EditOptions): void {
  const node = editableLayer(island, options)
  if (!node || !hasFillColor(island, node)) return
  // Replaces the first fill and keeps the rest: [A, B] becomes [new, B].
  const fills = [colorFill(fromPickerColor(color)), ...currentFills(island, node).slice(1)]
  if (node.type === 'TEXT') applyTextStyle(island, { fills }, UNDO_LABEL, options)
  else editLayer(island, node, { fills }, UNDO_LABEL, options)
}

/** Images have no fill color: it would replace the image on screen, but never be saved. */
function hasFillColor(island: Island, node: SceneNode): boolean {
  // Either sign of an image is enough: the type in its record or an image fill on the node.
  const record = island.store.getState().adapter.metadataByNodeId.get(node.id)
  return FILLED_TYPES.includes(node.type) && record?.type !== 'image' && !findImageFill(node)
}

function currentFills(island: Island, node: SceneNode): FillPaint[] {
  // When the range has several fills, no single list describes it, so the node's own fills stand
  // in.
  const fills = textSelectionInfo(island, node)?.summary.fills
  return fills && !fills.mixed ? fills.value : node.fills
}

function fillToPickerColor(fill: FillPaint | undefined): PickerColor {
  return toPickerColor(fill ? paintColor(fill) : opaqueBlack)
}
