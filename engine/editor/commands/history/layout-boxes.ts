// Layout overwrites positions and sizes that running it again doesn't bring back, such as the
// height of a child that was stretched. An undo entry keeps those boxes itself.
import { parentOf } from '../../../document/geometry/node-transform'
import { descendantsOf } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { pickKeys } from '../../../document/records/plain-data'
import type { BoundsRect } from '../../../document/records/point'
import type { NodeLookup, SceneNode } from '../../../document/records/scene-node'

export const BOX_FIELDS = ['x', 'y', 'width', 'height'] as const

/** The node's outermost ancestor with auto layout, else the node itself. */
export function layoutRootOf(graph: NodeLookup, node: SceneNode): SceneNode {
  let root = node
  for (let ancestor = parentOf(node, graph); ancestor; ancestor = parentOf(ancestor, graph)) {
    if (ancestor.layoutMode !== 'NONE') root = ancestor
  }
  return root
}

/** The boxes of all nodes that a layout run for one of these nodes can change. */
export function captureLayoutBoxes(
  graph: NodeLookup,
  nodes: readonly SceneNode[],
): Map<NodeId, BoundsRect> {
  const roots = new Set(nodes.map((node) => layoutRootOf(graph, node)))
  const affected = [...roots].flatMap((root) => [root, ...descendantsOf(graph, root.id)])
  return new Map(affected.map((node) => [node.id, pickKeys(node, BOX_FIELDS)]))
}

/** Those of the captured boxes that their nodes no longer have. */
export function overwrittenBoxes(
  graph: NodeLookup,
  boxes: ReadonlyMap<NodeId, BoundsRect>,
): Map<NodeId, BoundsRect> {
  return new Map(
    [...boxes].filter(([id, box]) => {
      const node = graph.getNode(id)
      return node && BOX_FIELDS.some((field) => node[field] !== box[field])
    }),
  )
}
