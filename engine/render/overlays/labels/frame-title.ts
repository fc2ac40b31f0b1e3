/*
 * Places the name of a selected frame just above its top edge and decides whether a page point
 * hits that name. Both paths go through `hasFrameTitle` and take the vertical measures from
 * `TITLE`. Drawing moves and turns the canvas itself, while the hit test hands a page anchor and a
 * box in screen pixels to `isInLabelBox`, which applies the zoom and the rotation.
 */
import type { Canvas, Font } from 'canvaskit-wasm'
import { parentOf } from '../../../document/geometry/node-transform'
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { NodeLookup, SceneNode } from '../../../document/records/scene-node'
import { selectionColor } from '../../../document/records/state/overlay-style'
import { withSavedCanvas } from '../../library/canvas-state'
import { drawLabelText, labelWidth } from '../label-text'
import { type OverlayPass, overlayFill } from '../overlay-pass'
import { localToScreen } from '../screen-space'
import { fitText } from './fit-text'
import { showsChildLabels } from './label-cache'
import { isInLabelBox, type LabelQuery } from './label-hit'

// These measures are in screen pixels from the frame's top-left corner.
const TITLE = { baseline: -8, height: 11 }

/**
 * A frame without a parent qualifies too.
 */
function hasFrameTitle(node: SceneNode, graph: NodeLookup): boolean {
  const parent = parentOf(node, graph)
  return node.type === 'FRAME' && (!parent || showsChildLabels(parent))
}

/** Draws the name of the only selected node, if it is a frame on a page or in a section. */
export function drawFrameTitle(
  pass: OverlayPass,
  canvas: Canvas,
  font: Font,
  node: SceneNode,
): void {
  if (!hasFrameTitle(node, pass.graph)) return
  // Text keeps its size on screen, so the room scales with the zoom: a frame 200 wide at zoom 0.5
  // leaves 100 pixels.
  const text = fitText(pass.text, font, node.name, node.width * pass.viewport.zoom)
  const corner = localToScreen(pass, node, { x: 0, y: 0 })
  withSavedCanvas(canvas, () => {
    // Translating first makes the corner the pivot of the rotation, so the baseline stays 8 pixels
    // off the frame's top edge at any angle.
    canvas.translate(corner.x, corner.y)
    canvas.rotate(node.rotation, 0, 0)
    const paint = overlayFill(pass, selectionColor)
    drawLabelText(pass.text, canvas, font, text, { x: 0, y: TITLE.baseline }, paint)
  })
}

export function hitTestFrameTitle(
  query: LabelQuery,
  selectedIds: ReadonlySet<NodeId>,
): SceneNode | null {
  const { graph, text, font } = query
  // The title belongs to a lone selection, so with two selected frames neither can be hit.
  if (!font || selectedIds.size !== 1) return null
  const [node] = existingNodes(graph, selectedIds)
  if (!node || !hasFrameTitle(node, graph)) return null
  const { baseline, height } = TITLE
  // The box reaches from -19 (-8 - 11) down to the baseline at -8.
  const box = {
    y: baseline - height,
    height,
    measureWidth: () => labelWidth(text, font, node.name),
  }
  return isInLabelBox(query, graph.getAbsolutePosition(node.id), node.rotation, box) ? node : null
}
