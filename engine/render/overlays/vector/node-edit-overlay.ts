/*
 * Draws a vector from its edit state instead of its stored record, then puts a thin outline, the
 * tangent handles and the vertices on top. The shape and the outline are drawn under the viewport
 * transform, the handles and vertices directly in screen coordinates, so those keep their size at
 * any zoom. The edited network goes into a temporary copy of the node, and the graph's own record
 * stays as it was.
 */
import type { Canvas } from 'canvaskit-wasm'
import { Matrix3 } from '../../../document/geometry/matrix3'
import { absoluteTransform } from '../../../document/geometry/node-transform'
import { type ShownHandle, shownHandles } from '../../../document/geometry/vector-handles'
import type { Rgb } from '../../../document/records/color'
import {
  selectionColor,
  tangentHandleKnobSize,
} from '../../../document/records/state/overlay-style'
import {
  handleKey,
  isSameHandle,
  type NodeEditState,
} from '../../../document/records/state/vector-editing'
import { transformVectorNetwork } from '../../../document/records/vector-network'
import { withSavedCanvas } from '../../library/canvas-state'
import { deleteAfter } from '../../library/deletion'
import { networkGeometry } from '../../paths/network-paths'
import { invalidateVectorPath } from '../../paths/path-cache'
import { vectorStrokePath } from '../../paths/stroke-path'
import { applyViewport } from '../../scene/camera'
import { renderShapeUncached } from '../../scene/render-shape'
import { drawDiamond } from '../diamond'
import { type OverlayPass, overlayFill, overlayStroke, WHITE } from '../overlay-pass'
import { pageToScreen } from '../screen-space'
import { drawHandleLine, drawKnob, PATH_OUTLINE_COLOR, VERTEX_RADIUS } from './vector-marks'

interface HandleStyle {
  line: Rgb
  fill: Rgb
  rim: Rgb
  rimWidth: number
}

const HOVER_COLOR: Rgb = { r: 0.376, g: 0.647, b: 0.98 }
const HANDLE_STYLES = {
  plain: { line: { r: 0.6, g: 0.6, b: 0.6 }, fill: WHITE, rim: selectionColor, rimWidth: 1 },
  hovered: { line: HOVER_COLOR, fill: HOVER_COLOR, rim: WHITE, rimWidth: 3 },
  selected: { line: selectionColor, fill: selectionColor, rim: WHITE, rimWidth: 3 },
} satisfies Record<string, HandleStyle>

/** Draws the vector being edited, which the scene leaves out, with its handles and vertices. */
export function drawNodeEditOverlay(
  pass: OverlayPass,
  canvas: Canvas,
  edit: NodeEditState | null | undefined,
): void {
  if (!edit?.vertices.length) return
  // The viewport transform has to end before the handles and knobs are drawn. They convert page
  // points to screen points themselves and would otherwise be transformed twice.
  withSavedCanvas(canvas, () => {
    applyViewport(canvas, pass.viewport)
    drawLiveNode(pass, canvas, edit)
    drawOutline(pass, canvas, edit)
  })
  for (const handle of shownHandles(edit)) drawHandle(pass, canvas, handle, styleOf(edit, handle))
  edit.vertices.forEach((vertex, index) => {
    const fill = edit.selectedVertexIndices.has(index) ? selectionColor : WHITE
    drawKnob(pass, canvas, vertex, VERTEX_RADIUS, { fill })
  })
}

/**
 * The edit holds page coordinates, but the shape is rendered in the node's own. For a node at (50,
 * 50) the page vertex (50, 150) becomes (0, 100), and the transform on the canvas brings it back.
 * Draws nothing when the node is gone or its transform has no inverse, as with a scale of 0.
 */
function drawLiveNode(pass: OverlayPass, canvas: Canvas, edit: NodeEditState): void {
  const node = pass.graph.getNode(edit.nodeId)
  if (!node) return
  const toPage = absoluteTransform(node, pass.graph)
  const toLocal = Matrix3.invert(toPage)
  if (!toLocal) return
  const liveNode = { ...node, ...networkGeometry(node, transformVectorNetwork(toLocal, edit)) }
  // The copy has the node's id, under which paths are cached.
  invalidateVectorPath(pass.paths, node.id)
  try {
    withSavedCanvas(canvas, () => {
      canvas.concat(toPage)
      renderShapeUncached(pass, canvas, liveNode)
    })
  } finally {
    // The cached paths now describe the edited copy. Dropping them, even after an exception, keeps
    // the next scene render from showing an uncommitted edit.
    invalidateVectorPath(pass.paths, node.id)
  }
}

function drawOutline(pass: OverlayPass, canvas: Canvas, edit: NodeEditState): void {
  // The canvas is scaled here, so the width is divided by the zoom: 0.25 page units at zoom 4 make
  // one screen pixel.
  const paint = overlayStroke(pass, PATH_OUTLINE_COLOR, 1, 1 / pass.viewport.zoom)
  deleteAfter(vectorStrokePath(pass.graphicsLibrary, edit), (path) => canvas.drawPath(path, paint))
}

function styleOf(edit: NodeEditState, handle: ShownHandle): HandleStyle {
  // Selection is tested first, so a selected handle keeps its color while hovered.
  if (edit.selectedHandles.has(handleKey(handle))) return HANDLE_STYLES.selected
  return isSameHandle(edit.hoveredHandleInfo, handle) ? HANDLE_STYLES.hovered : HANDLE_STYLES.plain
}

function drawHandle(
  pass: OverlayPass,
  canvas: Canvas,
  { vertex, tip }: ShownHandle,
  { line, fill, rim, rimWidth }: HandleStyle,
): void {
  drawHandleLine(pass, canvas, vertex, tip, line)
  const center = pageToScreen(pass.viewport, tip)
  // The fill goes over the rim and hides its inner half. Of a rim 3 wide, about 1.5 pixels stay
  // visible.
  drawDiamond(canvas, center, tangentHandleKnobSize, overlayStroke(pass, rim, 1, rimWidth))
  drawDiamond(canvas, center, tangentHandleKnobSize, overlayFill(pass, fill))
}
