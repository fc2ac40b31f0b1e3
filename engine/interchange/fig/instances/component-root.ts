/*
 * Finds the root of a component chain, the last node reached by going from each node to its
 * source. `precomputeComponentRoots` does so in advance for the clones in the active scope and
 * indexes them, while `componentRootOf` answers single questions and can also use the imported
 * change. The two keep separate caches in the context.
 */
import type { NodeId } from '../../../document/records/node-id'
import { guidValueToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import { indexClones } from './clone-index'
import { changeOfNode, type InstanceResolutionContext } from './context'
import { nodesInScope } from './scope'

/** This limit stops the walk on a cyclic component chain. */
const MAX_DEPTH = 20

export function precomputeComponentRoots(context: InstanceResolutionContext): void {
  const { graph, preComputedRoot } = context
  function rootOf(id: NodeId, depth: number): NodeId {
    const cached = preComputedRoot.get(id)
    // Past the limit, the node reached so far counts as the root.
    if (cached || depth > MAX_DEPTH) return cached ?? id
    const sourceId = graph.getNode(id)?.componentId
    // A node without a source, or one that names itself, is its own root. For a chain from A to B
    // to C, the call for A stores C for all three, so later calls for B stop at the cache.
    const root = sourceId && sourceId !== id ? rootOf(sourceId, depth + 1) : id
    preComputedRoot.set(id, root)
    return root
  }
  const clones = nodesInScope(graph, context.activeNodeIds).filter((node) => node.componentId)
  for (const { id } of clones) rootOf(id, 0)
  indexClones(context.preComputedClones, clones)
}

/** The last node of the component chain, as the graph is now. */
export function componentRootOf(context: InstanceResolutionContext, id: NodeId, depth = 0): NodeId {
  const cached = context.componentIdRoot.get(id)
  if (cached) return cached
  // `||` also passes over an empty `componentId`. The component named by the change then stands in
  // for the missing link.
  const sourceId =
    context.graph.getNode(id)?.componentId || symbolNodeIdOf(context, changeOfNode(context, id))
  const hasSource = sourceId && sourceId !== id && depth <= MAX_DEPTH
  const root = hasSource ? componentRootOf(context, sourceId, depth + 1) : id
  // Stored for each node on the way back, so a result stays as it was found even if a
  // `componentId` changes later, unless the cache is cleared.
  context.componentIdRoot.set(id, root)
  return root
}

/** The node of the component that an instance's change names. */
export function symbolNodeIdOf(
  context: InstanceResolutionContext,
  change: NodeChange | undefined,
): NodeId | undefined {
  return context.guidToNodeId.get(guidValueToString(change?.symbolData?.symbolID) ?? '')
}
