import { decomposeAbsoluteTransform } from '../../document/geometry/node-transform'
import type { SceneNode } from '../../document/records/scene-node'
import { clipsChildren } from '../../document/records/scene-node'
import type { WorldViewport } from './camera'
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
  const { worldViewport, overlay } = pass
  const { width, height } = node
  if (ancestorTransformed) {
    // The graph's transforms don't include a previewed rotation.
    if (overlay.rotationPreview) return false
    const box = decomposeAbsoluteTransform(node, pass.graph)
    return isOutside(worldViewport, box.boundX, box.boundY, box.width, box.height)
  }
  if (node.rotation === 0 && overlay.rotationPreview?.nodeId !== node.id) {
    return isOutside(worldViewport, x, y, width, height)
  }
  const diagonal = Math.hypot(width, height)
  return isOutside(
    worldViewport,
    x + (width - diagonal) / 2,
    y + (height - diagonal) / 2,
    diagonal,
    diagonal,
  )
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
