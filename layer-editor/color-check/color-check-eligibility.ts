/*
 * Decides whether a text layer can be compared with the source image at all. The tests run in a
 * fixed order and the first that fails supplies the reason, so a layer with several problems
 * reports only the earliest. A layer that passes them all yields the box and the original fill for
 * the worker; callers tell the two results apart by their shape.
 */
import type { LayerNode } from '../../contract/layer-document'
import { ancestorsOf } from '../../engine/document/graph/traversal'
import type { NodeId } from '../../engine/document/records/node-id'
import type { BoundsRect, Size } from '../../engine/document/records/point'
import type { SceneNode } from '../../engine/document/records/scene-node'
import type { Editor } from '../../engine/editor/create-editor'
import { paintColor } from '../document/layer-color'
import { isSupportedBoxSize } from './analysis/region'
import {
  type ColorCheckInput,
  type ColorCheckResult,
  uncertainColorCheck,
} from './color-check-protocol'

const MIN_OPACITY = 0.99
const MAX_ROTATION_DEGREES = 0.01
/** The offset and the overhang are in pixels. */
const MAX_OFFSET = 2
const MAX_OVERHANG = 1
const MIN_CHARACTERS = 2

/** Returns the worker's input for a layer, or a verdict if the worker can't analyze the layer. */
export function colorCheckEligibility(
  { graph }: Pick<Editor, 'graph'>,
  node: SceneNode,
  record: LayerNode,
  frameId: NodeId,
  sourceSize: Size,
): ColorCheckInput | ColorCheckResult {
  // The rendered bounds win over the recognized ones when a layer has both.
  const box = record.recognition?.render_bbox ?? record.recognition?.bbox
  if (!box || record.writing_mode === 'vertical_columns' || node.textDecoration !== 'NONE') {
    return uncertainColorCheck('unsupported_geometry')
  }
  if (!hasOneOpaqueColor(node)) return uncertainColorCheck('unsupported_style')
  // Ancestors count too, because a rotated or translucent group changes how its text appears even
  // if the text node itself is plain.
  if ([node, ...ancestorsOf(graph, node.id)].some(isRotatedOrTranslucent)) {
    return uncertainColorCheck('unsupported_transform')
  }
  const position = graph.getAbsolutePosition(node.id)
  const origin = graph.getAbsolutePosition(frameId)
  // Both positions are absolute, so subtracting the frame's origin gives image coordinates. With
  // `box.x` 10, a layer 13 pixels from the frame's left edge is off by 3 and fails; at 12 it still
  // passes.
  const offsets = [position.x - origin.x - box.x, position.y - origin.y - box.y]
  if (offsets.some((offset) => Math.abs(offset) > MAX_OFFSET)) {
    return uncertainColorCheck('geometry_changed')
  }
  if (!isSupportedBoxSize(box) || !liesWithin(box, sourceSize)) {
    return uncertainColorCheck('insufficient_or_large_region')
  }
  // Spreading the string counts code points, so a character stored as a surrogate pair counts
  // once. Whitespace doesn't count.
  if ([...node.text.replace(/\s/g, '')].length < MIN_CHARACTERS) {
    return uncertainColorCheck('single_character_region')
  }
  return { box, currentColor: record.color_check?.original_fill ?? '' }
}

function hasOneOpaqueColor(node: SceneNode): boolean {
  // Hidden fills are ignored. With no visible fill, `fill` is undefined and the check fails.
  const [fill, ...otherFills] = node.fills.filter(({ visible }) => visible)
  return (
    fill?.type === 'SOLID' &&
    otherFills.length === 0 &&
    paintColor(fill).a >= MIN_OPACITY &&
    node.opacity >= MIN_OPACITY &&
    ![...node.strokes, ...node.effects].some(({ visible }) => visible) &&
    !node.styleRuns.some(({ style }) => style.fills?.length)
  )
}

function isRotatedOrTranslucent({ rotation, opacity }: SceneNode): boolean {
  return Math.abs(rotation) > MAX_ROTATION_DEGREES || opacity < MIN_OPACITY
}

function liesWithin({ x, y, width, height }: BoundsRect, size: Size): boolean {
  // Only the right and bottom edges have slack. In an image 100 pixels wide, a box at x 60 may be
  // 41 wide but not 42.
  return (
    x >= 0 &&
    y >= 0 &&
    x + width <= size.width + MAX_OVERHANG &&
    y + height <= size.height + MAX_OVERHANG
  )
}
