import type { Canvas, Paint } from 'canvaskit-wasm'
import { boundsOfPoints } from '../../document/geometry/bounds'
import { existingNodes } from '../../document/graph/traversal'
import type { NodeId } from '../../document/records/node-id'
import type { Bounds } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import {
  containerOutlineOpacity,
  rotationKnobDistance,
  selectionColor,
} from '../../document/records/state/overlay-style'
import type { OverlayState } from '../scene/overlay-state'
import { drawParentFrameOutlines, strokeNodeBox } from './node-outlines'
import { chromeColorOf, type OverlayPass, overlayFill, overlayStroke, WHITE } from './overlay-pass'
import { getRotatedCorners, withNodeAxes } from './screen-space'
import { drawSelectionLabels } from './selection-labels'

const HANDLE_HALF_SIZE = 3

export function drawSelection(
  pass: OverlayPass,
  canvas: Canvas,
  selectedIds: ReadonlySet<NodeId>,
  overlay: OverlayState,
): void {
  if (selectedIds.size === 0) return
  drawParentFrameOutlines(pass, canvas, selectedIds)

  const selected = existingNodes(pass.graph, selectedIds)
  const outlined = selected.filter((node) => node.id !== overlay.nodeEditState?.nodeId)
  const [first] = outlined
  if (!first) return
  const hasHandles = outlined.some((node) => !overlay.protectedNodeIds?.has(node.id))
  const previewed = (node: SceneNode) => withRotationPreview(node, overlay)

  if (selectedIds.size === 1) {
    if (first.id === overlay.editingTextId) return
    if (hasHandles) drawNodeSelection(pass, canvas, previewed(first))
    else drawNodeOutline(pass, canvas, previewed(first))
  } else {
    for (const node of outlined) drawNodeOutline(pass, canvas, previewed(node))
    drawGroupBounds(pass, canvas, outlined, hasHandles)
  }
  drawSelectionLabels(pass, canvas, selected.map(previewed))
}

function withRotationPreview(node: SceneNode, { rotationPreview }: OverlayState): SceneNode {
  return rotationPreview?.nodeId === node.id ? { ...node, rotation: rotationPreview.angle } : node
}

function drawNodeOutline(pass: OverlayPass, canvas: Canvas, node: SceneNode): void {
  strokeNodeBox(pass, canvas, node, overlayStroke(pass, chromeColorOf(node)))
}

function drawNodeSelection(pass: OverlayPass, canvas: Canvas, node: SceneNode): void {
  const stroke = overlayStroke(pass, chromeColorOf(node))
  withNodeAxes(pass, canvas, node, ({ width, height }) => {
    canvas.drawRect4f(0, 0, width, height, stroke)
    drawHandles(pass, canvas, { minX: 0, minY: 0, maxX: width, maxY: height }, stroke)
  })
}

function drawGroupBounds(
  pass: OverlayPass,
  canvas: Canvas,
  nodes: readonly SceneNode[],
  hasHandles: boolean,
): void {
  const box = boundsOfPoints(nodes.flatMap((node) => getRotatedCorners(pass, node)))
  const stroke = overlayStroke(pass, selectionColor, containerOutlineOpacity)
  canvas.drawRect4f(box.minX, box.minY, box.maxX, box.maxY, stroke)
  if (hasHandles) drawHandles(pass, canvas, box, overlayStroke(pass, selectionColor))
}

/** The four corners, the rotation knob on its stem, and the four edges. */
function drawHandles(pass: OverlayPass, canvas: Canvas, box: Bounds, stroke: Paint): void {
  const { minX, minY, maxX, maxY } = box
  const centerX = (minX + maxX) / 2
  const centerY = (minY + maxY) / 2
  const knobY = minY - rotationKnobDistance
  const fill = overlayFill(pass, WHITE)

  function drawHandle(x: number, y: number): void {
    const half = HANDLE_HALF_SIZE
    canvas.drawRect4f(x - half, y - half, x + half, y + half, fill)
    canvas.drawRect4f(x - half, y - half, x + half, y + half, stroke)
  }

  drawHandle(minX, minY)
  drawHandle(maxX, minY)
  drawHandle(minX, maxY)
  drawHandle(maxX, maxY)
  canvas.drawLine(centerX, minY, centerX, knobY, stroke)
  drawHandle(centerX, knobY)
  drawHandle(centerX, minY)
  drawHandle(centerX, maxY)
  drawHandle(minX, centerY)
  drawHandle(maxX, centerY)
}
