import { decomposeAbsoluteTransform } from '../../document/geometry/node-transform'
import { paintedStrokeOutset } from '../../document/geometry/outsets'
import type { SceneNode } from '../../document/records/scene-node'
import { clipsChildren } from '../../document/records/scene-node'
import type { WorldViewport } from './camera'
import { effectOverflow } from './effect-geometry'
import type { ScenePass } from './scene-pass'

/** Whether the node lies outside the viewport. (x, y) is the sum of its and its ancestors' positions. */
export function isCulled(
  pass: ScenePass,
  node: SceneNode,
  x: number,
  y: number,
  ancestorTransformed: boolean,
): boolean {
  // Children may lie outside their parent unless it clips them.
  if (node.childIds.length > 0 && !clipsChildren(node)) return false
  const { overlay } = pass
  const { width, height } = node
  const view = growView(pass.worldViewport, paintedStrokeOutset(node) + effectOverflow(node))
  if (ancestorTransformed) {
    // The graph's transforms don't include a previewed rotation.
    if (overlay.rotationPreview) return false
    const box = decomposeAbsoluteTransform(node, pass.graph)
    return isOutside(view, box.boundX, box.boundY, box.width, box.height)
  }
  if (node.rotation === 0 && overlay.rotationPreview?.nodeId !== node.id) {
    return isOutside(view, x, y, width, height)
  }
  const diagonal = Math.hypot(width, height)
  return isOutside(
    view,
    x + (width - diagonal) / 2,
    y + (height - diagonal) / 2,
    diagonal,
    diagonal,
  )
}

/** Growing the view by the reach of a node's strokes and effects spares growing each kind of box. */
function growView({ x, y, w, h }: WorldViewport, by: number): WorldViewport {
  return { x: x - by, y: y - by, w: w + 2 * by, h: h + 2 * by }
}

function isOutside(
  view: WorldViewport,
  x: number,
  y: number,
  width: number,
  height: number,
): boolean {
  return x > view.x + view.w || y > view.y + view.h || x + width < view.x || y + height < view.y
}
