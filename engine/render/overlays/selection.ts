/*
 * Draws the selection chrome: outlines of parent frames, a box around each selected node, handles
 * for a single node or a common box around several, and the labels last. `drawSelection` decides
 * which of these apply. Node boxes and handles are drawn in the node's own axes with screen pixels
 * as the unit, while the common box is drawn directly in screen coordinates. A rotation preview is
 * applied to copies of the nodes, so the graph keeps its stored angles.
 */
import type { Canvas } from 'canvaskit-wasm'
import { boundsOfPoints, localBox } from '../../document/geometry/bounds'
import { existingNodes } from '../../document/graph/traversal'
import type { Rgb } from '../../document/records/color'
import type { NodeId } from '../../document/records/node-id'
import type { Bounds } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { containerOutlineOpacity, selectionColor } from '../../document/records/state/overlay-style'
import type { OverlayState } from '../scene/overlay-state'
import { drawParentFrameOutlines } from './node-outlines'
import { chromeColorOf, type OverlayPass, overlayFill, overlayStroke, WHITE } from './overlay-pass'
import { rotationKnobOffset } from './rotation-knob'
import { getRotatedCorners, withNodeAxes } from './screen-space'
import { drawSelectionLabels } from './selection-labels'
import { drawSelectionRect, drawTwoToneBar, snapToDevicePixels } from './selection-rect'

const HANDLE_HALF_SIZE = 3
/** Half the side of a themed handle, without its outline. */
const THEMED_HANDLE_HALF_SIZE = 3.5
/** A smaller box hides its themed edge handles, which would cover its text. They still work. */
const MIN_SIDE_FOR_EDGE_HANDLES = 80

export function drawSelection(
  pass: OverlayPass,
  canvas: Canvas,
  selectedIds: ReadonlySet<NodeId>,
  overlay: OverlayState,
): void {
  if (selectedIds.size === 0) return
  drawParentFrameOutlines(pass, canvas, selectedIds, overlay.protectedNodeIds)

  const selected = existingNodes(pass.graph, selectedIds)
  // The node in edit mode gets no box here, but it stays in `selected` and so still counts for the
  // labels.
  const outlined = selected.filter((node) => node.id !== overlay.nodeEditState?.nodeId)
  const [first] = outlined
  // Nothing is left to outline if the ids have no nodes or the only node is in edit mode; the
  // labels are skipped too.
  if (!first) return
  const previewed = (node: SceneNode) => withRotationPreview(node, overlay)

  // The ids are counted, not the nodes found: with two ids, no node gets handles even if only one
  // is outlined.
  if (selectedIds.size === 1) {
    // A text being edited on its own gets neither box nor labels, only the parent outlines drawn
    // above.
    if (first.id === overlay.editingTextId) return
    const isProtected = overlay.protectedNodeIds?.has(first.id)
    // The knob keeps its place while a drag rotates the node.
    const knobOffset = isProtected ? null : rotationKnobOffset(first, pass.graph, pass.viewport)
    drawNodeSelection(pass, canvas, previewed(first), knobOffset)
  } else {
    for (const node of outlined) drawNodeSelection(pass, canvas, previewed(node), null)
    drawGroupBounds(pass, canvas, outlined)
  }
  // With a selection theme there are no labels.
  if (!pass.selectionTheme) drawSelectionLabels(pass, canvas, selected.map(previewed))
}

function withRotationPreview(node: SceneNode, { rotationPreview }: OverlayState): SceneNode {
  // The spread makes a shallow copy with the new angle; other nodes are passed on as they are.
  return rotationPreview?.nodeId === node.id ? { ...node, rotation: rotationPreview.angle } : node
}

/** Without a rotation knob, the node gets no handles either. */
function drawNodeSelection(
  pass: OverlayPass,
  canvas: Canvas,
  node: SceneNode,
  knobOffset: number | null,
): void {
  const color = chromeColorOf(node)
  // The size arrives in screen pixels: a node 50 wide at zoom 2 gives a box 100 wide, and the
  // handles on it stay the same size at any zoom.
  withNodeAxes(pass, canvas, node, (size) => {
    const box = localBox(size)
    drawSelectionRect(pass, canvas, box, { color })
    if (knobOffset !== null) drawHandles(pass, canvas, box, knobOffset, color)
  })
}

function drawGroupBounds(pass: OverlayPass, canvas: Canvas, nodes: readonly SceneNode[]): void {
  // The corners are already screen points, so this must run outside `withNodeAxes`, which would
  // transform them again.
  const box = boundsOfPoints(nodes.flatMap((node) => getRotatedCorners(pass, node)))
  drawSelectionRect(pass, canvas, box, { color: selectionColor, opacity: containerOutlineOpacity })
}

/** The four corners, the rotation knob on its stem, and the four edges. */
function drawHandles(
  pass: OverlayPass,
  canvas: Canvas,
  box: Bounds,
  knobOffset: number,
  color: Rgb,
): void {
  const { minX, minY, maxX, maxY } = box
  const centerX = (minX + maxX) / 2
  const centerY = (minY + maxY) / 2
  const knobY = minY + knobOffset
  // The stem starts at the bottom edge only if the knob is below the box. For a box from 0 to 100,
  // an offset of 120 gives a stem from 100 to 120; a knob above or inside the box hangs on the top
  // edge.
  const stemY = knobY > maxY ? maxY : minY
  const handleAt = (x: number, y: number) => drawHandle(pass, canvas, x, y, color)

  handleAt(minX, minY)
  handleAt(maxX, minY)
  handleAt(minX, maxY)
  handleAt(maxX, maxY)
  const stem = {
    minX: centerX,
    minY: Math.min(knobY, stemY),
    maxX: centerX,
    maxY: Math.max(knobY, stemY),
  }
  drawKnobStem(pass, canvas, stem, color)
  // The stem runs to the knob's center, so the knob is drawn after it and covers its end.
  handleAt(centerX, knobY)
  // In a themed 200 by 60 box, only the corners and the knob are drawn.
  if (pass.selectionTheme && Math.min(maxX - minX, maxY - minY) < MIN_SIDE_FOR_EDGE_HANDLES) return
  handleAt(centerX, minY)
  handleAt(centerX, maxY)
  handleAt(minX, centerY)
  handleAt(maxX, centerY)
}

function drawHandle(pass: OverlayPass, canvas: Canvas, x: number, y: number, color: Rgb): void {
  const theme = pass.selectionTheme
  const half = theme ? THEMED_HANDLE_HALF_SIZE : HANDLE_HALF_SIZE
  const square = { minX: x - half, minY: y - half, maxX: x + half, maxY: y + half }
  // With a theme, `drawSelectionRect` snaps the square itself, so the fill is snapped the same way
  // to meet its outline. The outline is drawn second, over the edge of the fill.
  const { minX, minY, maxX, maxY } = theme ? snapToDevicePixels(canvas, square) : square
  canvas.drawRect4f(minX, minY, maxX, maxY, overlayFill(pass, theme?.inner ?? WHITE))
  drawSelectionRect(pass, canvas, square, { color })
}

function drawKnobStem(pass: OverlayPass, canvas: Canvas, line: Bounds, color: Rgb): void {
  const { minX, minY, maxX, maxY } = line
  // One unit is one screen pixel here, since the stem is drawn in the node's axes, so the bar gets
  // a `pixel` of 1.
  if (pass.selectionTheme) drawTwoToneBar(pass, canvas, line, pass.selectionTheme, 1)
  else canvas.drawLine(minX, minY, maxX, maxY, overlayStroke(pass, color))
}
