import { parentOf } from '../../../document/geometry/node-transform'
import { existingNodes, outermostNodes } from '../../../document/graph/traversal'
import type { NodeLookup, SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'

/** At least one node, all children of `parent`. */
export interface Siblings {
  nodes: readonly SceneNode[]
  parent: SceneNode
}

/** Null for an empty list and for nodes with different parents. */
export function asSiblings(graph: NodeLookup, nodes: readonly SceneNode[]): Siblings | null {
  const parent = nodes[0] && parentOf(nodes[0], graph)
  return parent && nodes.every(({ parentId }) => parentId === parent.id) ? { nodes, parent } : null
}

/** The outermost selected nodes, when they share a parent and none of them is locked. */
export function commonParentOfSelection({ graph, state }: EditorCommandContext): Siblings | null {
  const nodes = outermostNodes(graph, existingNodes(graph, state.selectedIds))
  return nodes.some(({ locked }) => locked) ? null : asSiblings(graph, nodes)
}

/** The index of the bottommost of the nodes. */
export function lowestIndex({ nodes, parent }: Siblings): number {
  const ids = new Set(nodes.map(({ id }) => id))
  return parent.childIds.findIndex((id) => ids.has(id))
}
