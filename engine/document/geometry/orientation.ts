import type { NodeLookup, NodePlacement, SceneNode } from '../records/scene-node'
import { parentOf } from './node-transform'
import { normalizeDegrees } from './rotation'

export type Orientation = Pick<NodePlacement, 'rotation' | 'flipX' | 'flipY'>

// A node rotates before it flips, so a single flip reverses its parent's rotation.
function rotationSign({ flipX, flipY }: Pick<Orientation, 'flipX' | 'flipY'>): number {
  return flipX === flipY ? 1 : -1
}

/** The orientation that makes a child look the same outside its parent. */
export function orientationOutside(parent: Orientation, child: Orientation): Orientation {
  return {
    rotation: normalizeDegrees(child.rotation + rotationSign(child) * parent.rotation),
    flipX: child.flipX !== parent.flipX,
    flipY: child.flipY !== parent.flipY,
  }
}

/** The inverse of `orientationOutside`. */
function orientationInside(parent: Orientation, outer: Orientation): Orientation {
  const flips = { flipX: outer.flipX !== parent.flipX, flipY: outer.flipY !== parent.flipY }
  const rotation = normalizeDegrees(outer.rotation - rotationSign(flips) * parent.rotation)
  return { rotation, ...flips }
}

/** The orientation on the page. */
export function absoluteOrientation(node: SceneNode, graph: NodeLookup): Orientation {
  let { rotation, flipX, flipY }: Orientation = node
  for (let parent = parentOf(node, graph); parent; parent = parentOf(parent, graph))
    ({ rotation, flipX, flipY } = orientationOutside(parent, { rotation, flipX, flipY }))
  return { rotation: normalizeDegrees(rotation), flipX, flipY }
}

/** The orientation under `parent` that looks like this one on the page. */
export function orientationInParent(
  onPage: Orientation,
  parent: SceneNode,
  graph: NodeLookup,
): Orientation {
  const grandparent = parentOf(parent, graph)
  const outer = grandparent ? orientationInParent(onPage, grandparent, graph) : onPage
  return orientationInside(parent, outer)
}
