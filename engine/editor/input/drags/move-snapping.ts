import { localBox, transformBounds, unionBounds } from '../../../document/geometry/bounds'
import { absoluteTransform } from '../../../document/geometry/node-transform'
import type { NodeId } from '../../../document/records/node-id'
import type { Bounds, Point } from '../../../document/records/point'
import type { NodeLookup, SceneNode } from '../../../document/records/scene-node'
import type { Editor } from '../../create-editor'
import { snapBoxToSiblings } from './snap'

/** The snap distance in screen pixels. */
const SNAP_DISTANCE = 5

/**
 * Page bounds at the start of a move. Measured once, because there may be thousands of siblings.
 */
export interface SnapGeometry {
  moved: Bounds
  siblings: Bounds[]
}

/** The siblings are those of the first moved node. */
export function measureSnapGeometry(
  { graph, state }: Editor,
  moved: readonly SceneNode[],
  ignoredIds: ReadonlySet<NodeId>,
): SnapGeometry | null {
  const union = moved.reduce<Bounds | null>(
    (bounds, node) => unionBounds(bounds, pageBoundsOf(node, graph)),
    null,
  )
  if (!union) return null
  const siblings = graph
    .getChildren(moved[0]?.parentId ?? state.currentPageId)
    .filter((node) => node.visible && !node.internalOnly && !ignoredIds.has(node.id))
  return { moved: union, siblings: siblings.map((node) => pageBoundsOf(node, graph)) }
}

/** Shows the snap guides and returns the page delta with the snap applied. */
export function snapMoveDelta(
  editor: Editor,
  { moved, siblings }: SnapGeometry,
  { x, y }: Point,
): Point {
  const box = {
    minX: moved.minX + x,
    minY: moved.minY + y,
    maxX: moved.maxX + x,
    maxY: moved.maxY + y,
  }
  const { dx, dy, guides } = snapBoxToSiblings(box, siblings, SNAP_DISTANCE / editor.state.zoom)
  editor.setSnapGuides(guides)
  return { x: x + dx, y: y + dy }
}

function pageBoundsOf(node: SceneNode, graph: NodeLookup): Bounds {
  return transformBounds(absoluteTransform(node, graph), localBox(node))
}
