import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import { guidToString } from '../../kiwi/guid'
import type { InstanceResolutionContext } from './context'

// Components that each hold two of the previous one double with every level, so a few hundred bytes
// can ask for more nodes than fit into memory.

const BASE_COPIES = 50_000
const COPIES_PER_CHANGE = 1000
/** Roughly the number of nodes that fit into a page's memory. */
const MAX_COPIES = 1_000_000
const MAX_NESTED_INSTANCES = 32

/** How many nodes the graph may hold after a run over this many changes. */
export function nodeLimitFor(graph: SceneGraph, changeCount: number): number {
  return graph.nodes.size + Math.min(BASE_COPIES + COPIES_PER_CHANGE * changeCount, MAX_COPIES)
}

export function assertWithinNodeLimit(count: number, limit: number): void {
  if (count > limit) throw new Error(`The instances expand to more than ${limit} nodes`)
}

/** Estimates the expansion before any node is created. Filling checks the actual one. */
export function checkExpansion(
  { graph, changeMap, guidToNodeId, nodeLimit }: InstanceResolutionContext,
  rootIds: readonly NodeId[],
): void {
  const measured = new Map<NodeId, { size: number; levels: number }>()
  function swappedInto(instance: SceneNode): NodeId[] {
    const { symbolData } = changeMap.get(instance.source.id ?? '') ?? {}
    return (symbolData?.symbolOverrides ?? []).flatMap(
      ({ overriddenSymbolID: guid }) => (guid && guidToNodeId.get(guidToString(guid))) ?? [],
    )
  }
  function checkLevels(levels: number): void {
    if (levels > MAX_NESTED_INSTANCES) throw new Error('The instances are nested too deeply')
  }
  /** The number of nodes in the subtree, and of instances nested in each other, once filled. */
  function measure(id: NodeId, outerLevels = 0): { size: number; levels: number } {
    // Checked on the way down, too: a long chain would overflow the stack.
    checkLevels(outerLevels)
    const known = measured.get(id)
    if (known) return known
    const result = { size: 1, levels: 0 }
    // A component that holds itself is not filled a second time.
    measured.set(id, result)
    const node = graph.getNode(id)
    const isEmptyInstance = node?.type === 'INSTANCE' && node.childIds.length === 0
    const contentIds = isEmptyInstance
      ? [...(graph.getMainComponent(id)?.childIds ?? []), ...swappedInto(node)]
      : (node?.childIds ?? [])
    const ownLevel = node?.type === 'INSTANCE' ? 1 : 0
    for (const contentId of contentIds) {
      const { size, levels } = measure(contentId, outerLevels + ownLevel)
      result.size += size
      result.levels = Math.max(result.levels, levels)
    }
    result.levels += ownLevel
    checkLevels(result.levels)
    return result
  }
  const total = rootIds.reduce((sum, id) => sum + measure(id).size, 0)
  assertWithinNodeLimit(total, nodeLimit)
}
