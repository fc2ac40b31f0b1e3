import type { Canvas, Paint } from 'canvaskit-wasm'
import { absoluteTransform } from '../../document/geometry/node-transform'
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
  const { graph, viewport } = pass
  const node = id && graph.getNode(id)
  if (!node) return
  withSavedCanvas(canvas, () => {
    applyViewport(canvas, viewport)
    canvas.concat(absoluteTransform(node, graph))
    strokeNodeShape(
      pass,
      canvas,
      node,
      overlayStroke(pass, chromeColorOf(node), 1, 1 / viewport.zoom),
    )
  })
}

export function drawEnteredContainer(pass: OverlayPass, canvas: Canvas, id?: NodeId | null): void {
  const node = id && pass.graph.getNode(id)
  if (!node) return
  withDashedStroke(pass, containerOutlineOpacity, (paint) =>
    strokeNodeBox(pass, canvas, node, paint),
  )
}

/** Outlines the selected nodes' parents, except those that stand directly on a page. */
export function drawParentFrameOutlines(
  pass: OverlayPass,
  canvas: Canvas,
  selectedIds: ReadonlySet<NodeId>,
): void {
  const containerOf = (node: SceneNode | undefined) => {
    const parent = node?.parentId ? pass.graph.getNode(node.parentId) : undefined
    return parent?.type === 'CANVAS' ? undefined : parent
  }
  const parents = new Set([...selectedIds].map((id) => containerOf(pass.graph.getNode(id))))
  withDashedStroke(pass, parentOutlineOpacity, (paint) => {
    for (const parent of parents) {
      if (!parent || selectedIds.has(parent.id) || !containerOf(parent)) continue
      strokeNodeBox(pass, canvas, parent, paint)
    }
  })
}
