import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'

// Components that each hold two of the previous one double with every level, so a few hundred bytes
// can ask for more nodes than fit into memory.

const BASE_CLONES = 50_000
const CLONES_PER_CHANGE = 1000
/** About as many as fit into a page's memory. */
const MAX_CLONES = 1_000_000

/** How many nodes the graph may hold after a run over this many changes. */
export function nodeLimitFor(graph: SceneGraph, changeCount: number): number {
  return graph.nodes.size + Math.min(BASE_CLONES + CLONES_PER_CHANGE * changeCount, MAX_CLONES)
}

export function assertWithinNodeLimit(count: number, limit: number): void {
  if (count > limit) throw new Error(`The instances expand to more than ${limit} nodes`)
}

/** Counts without creating a node. Swaps and cycles can add more, so filling checks the limit too. */
export function countMissingClones(graph: SceneGraph, rootIds: readonly NodeId[]): number {
  const counts = new Map<NodeId, number>()
  function countFilledDescendants(id: NodeId): number {
    const node = graph.getNode(id)
    if (!node || counts.has(id)) return counts.get(id) ?? 0
    counts.set(id, 0)
    const count =
      node.type === 'INSTANCE' && node.componentId && node.childIds.length === 0
        ? countFilledDescendants(node.componentId)
        : node.childIds.reduce((sum, childId) => sum + 1 + countFilledDescendants(childId), 0)
    counts.set(id, count)
    return count
  }
  return rootIds.reduce(
    (sum, id) => sum + countFilledDescendants(id) - graph.countDescendants(id),
    0,
  )
}
