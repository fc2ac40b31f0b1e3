/*
 * Draws a chosen set of nodes into a canvas whose matrix the caller has already set. It builds one
 * scene pass from the caller's resources, with nothing previewed, and hands each node to
 * `renderNode` under its parent's transform.
 */
import type { Canvas } from 'canvaskit-wasm'
import { absoluteTransform, parentOf } from '../../document/geometry/node-transform'
import type { SceneGraph } from '../../document/graph/scene-graph'
import { existingNodes } from '../../document/graph/traversal'
import type { NodeId } from '../../document/records/node-id'
import { withSavedCanvas } from '../library/canvas-state'
import type { PaintResources } from '../paint/paint-context'
import { UNBOUNDED_VIEWPORT } from '../scene/camera'
import { renderNode } from '../scene/render-node'
import { createSceneStats, type ScenePass } from '../scene/scene-pass'
import type { TextResources } from '../text/text-resources'

/** Draws the nodes at their places on the page, without their ancestors, overlays or culling. */
export function renderNodesToCanvas(
  resources: PaintResources,
  text: TextResources,
  canvas: Canvas,
  graph: SceneGraph,
  nodeIds: readonly NodeId[],
  supersampling?: number,
): void {
  text.syncFontGeneration()
  // The matrix is row by row, and the hole skips the x translation. The columns (a, c) and (b, d)
  // give the scale along x and y: a canvas scaled by 2 and 3 yields a `deviceScale` of 2.
  const [a = 1, b = 0, , c = 0, d = 1] = canvas.getTotalMatrix()
  const pass: ScenePass = {
    ...resources,
    text,
    graph,
    deviceScale: Math.min(Math.hypot(a, c), Math.hypot(b, d)),
    supersampling,
    overlay: {},
    worldViewport: UNBOUNDED_VIEWPORT,
    zoom: 1,
    // The graph may be a changed copy of the one on screen.
    nodePictureCache: null,
    stats: createSceneStats(),
  }
  // Only the parent's transform is added here, since `renderNode` applies the node's own. Saving
  // the canvas keeps one parent's transform from reaching the next node.
  for (const node of existingNodes(graph, nodeIds)) {
    const parent = parentOf(node, graph)
    withSavedCanvas(canvas, () => {
      if (parent) canvas.concat(absoluteTransform(parent, graph))
      renderNode(pass, canvas, node.id)
    })
  }
}
