/*
 * Strokes the outlines that mark nodes other than through selection handles: the hovered node, the
 * entered container and the parents of the selection. The hover outline follows the node's shape
 * and is drawn in the node's own coordinates under the viewport transform. The other two are
 * dashed boxes that go through `strokeNodeBox`. An absent or unknown id draws nothing.
 */
import type { Canvas, Paint } from 'canvaskit-wasm'
import { absoluteTransform } from '../../document/geometry/node-transform'
import type { Rgb } from '../../document/records/color'
import type { NodeId } from '../../document/records/node-id'
import type { SceneNode } from '../../document/records/scene-node'
import {
  containerOutlineOpacity,
  parentOutlineOpacity,
} from '../../document/records/state/overlay-style'
import { withSavedCanvas } from '../library/canvas-state'
import { strokeNodeShape } from '../paint/draw-shape'
import { applyViewport } from '../scene/camera'
import { chromeColorOf, type OverlayPass, overlayStroke, withDashedStroke } from './overlay-pass'
import { withNodeAxes } from './screen-space'

const HOVER_CASING_WIDTH = 2

export function strokeNodeBox(
  pass: OverlayPass,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
): void {
  withNodeAxes(pass, canvas, node, ({ width, height }) =>
    canvas.drawRect4f(0, 0, width, height, paint),
  )
}

export function drawHoverHighlight(pass: OverlayPass, canvas: Canvas, id?: NodeId | null): void {
  const { graph, viewport, selectionTheme: theme } = pass
  const node = id && graph.getNode(id)
  if (!node) return
  withSavedCanvas(canvas, () => {
    // The viewport has to be applied before the node's transform, so that local coordinates are
    // mapped to the page first and then to the screen.
    applyViewport(canvas, viewport)
    canvas.concat(absoluteTransform(node, graph))
    // The canvas is scaled by the zoom here, so the width is divided by it: at zoom 4, one screen
    // pixel is 0.25 units.
    const stroke = (color: Rgb, width: number) =>
      strokeNodeShape(pass, canvas, node, overlayStroke(pass, color, 1, width / viewport.zoom))
    // The wider casing goes first, so that it still shows beside the 1 pixel line drawn over it.
    if (theme) stroke(theme.outer, HOVER_CASING_WIDTH)
    stroke(theme?.inner ?? chromeColorOf(node), 1)
  })
}

export function drawEnteredContainer(pass: OverlayPass, canvas: Canvas, id?: NodeId | null): void {
  const node = id && pass.graph.getNode(id)
  if (!node) return
  withDashedStroke(pass, containerOutlineOpacity, (paint) =>
    strokeNodeBox(pass, canvas, node, paint),
  )
}

/** Outlines the selected nodes' parents, except protected ones and those directly on a page. */
export function drawParentFrameOutlines(
  pass: OverlayPass,
  canvas: Canvas,
  selectedIds: ReadonlySet<NodeId>,
  protectedIds?: ReadonlySet<NodeId>,
): void {
  // Gives undefined for a missing node, a node without a parent and a node directly on a page.
  const containerOf = (node: SceneNode | undefined) => {
    const parent = node?.parentId ? pass.graph.getNode(node.parentId) : undefined
    return parent?.type === 'CANVAS' ? undefined : parent
  }
  // Siblings share a parent, and the set keeps its translucent outline from being drawn twice.
  const parents = new Set([...selectedIds].map((id) => containerOf(pass.graph.getNode(id))))
  withDashedStroke(pass, parentOutlineOpacity, (paint) => {
    for (const parent of parents) {
      // A selected parent is left out too. The last check drops parents that themselves lie
      // directly on a page.
      if (!parent || selectedIds.has(parent.id) || !containerOf(parent)) continue
      if (!protectedIds?.has(parent.id)) strokeNodeBox(pass, canvas, parent, paint)
    }
  })
}
