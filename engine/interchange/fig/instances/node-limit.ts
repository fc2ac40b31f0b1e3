import type { SceneGraph } from '../../../document/graph/scene-graph'
import { ancestorsOf } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import { checkNestingDepth } from '../../nesting-limit'
import { componentChain } from './tree-walks'

// Components that each hold two of the previous one double with every level, so a few hundred bytes
// can ask for more nodes than fit into memory.

const BASE_CLONES = 50_000
const CLONES_PER_CHANGE = 1000
/** Roughly the number of nodes that fit into a page's memory. */
const MAX_CLONES = 1_000_000

// An instance's weight counts each node once per enclosing instance, as each may refill it. The
// weight limit grows only with the instance's own imported layers, not with the rest of the file.
const BASE_WEIGHT = 5000
const WEIGHT_PER_LAYER = 1000
const MAX_NESTED_INSTANCES = 32

/** How many nodes the graph may hold after a run over this many changes. */
export function nodeLimitFor(graph: SceneGraph, changeCount: number): number {
  return graph.nodes.size + Math.min(BASE_CLONES + CLONES_PER_CHANGE * changeCount, MAX_CLONES)
}

export function assertWithinNodeLimit(count: number, limit: number): void {
  if (count > limit) throw new Error(`The instances expand to more than ${limit} nodes`)
}

/** Checks the limits before any node is created. Swaps add nodes, so refilling checks again. */
export function checkExpansion(graph: SceneGraph, rootIds: readonly NodeId[], limit: number): void {
  let count = graph.nodes.size
  function visit(id: NodeId): void {
    const node = graph.getNode(id)
    if (node && isEmptyInstance(node)) count += measureFill(graph, id, node.componentId ?? '')
    assertWithinNodeLimit(count, limit)
    node?.childIds.forEach(visit)
  }
  rootIds.forEach(visit)
}

/** Counts the nodes that filling the instance adds. Throws if they are too many or too deep. */
export function measureFill(graph: SceneGraph, instanceId: NodeId, sourceId: NodeId): number {
  const ancestors = ancestorsOf(graph, instanceId)
  // A component that holds itself is not filled a second time.
  const openIds = new Set(ancestors.map(({ id }) => id))
  const layerIds = new Set<NodeId>()
  let count = 0
  let weight = 0
  function visitContent(id: NodeId, depth: number, instanceDepth: number): void {
    const node = graph.getNode(id)
    if (!node || openIds.has(id)) return
    if (instanceDepth > MAX_NESTED_INSTANCES) throw new Error('The instances are nested too deeply')
    openIds.add(id)
    if (isEmptyInstance(node)) visitContent(node.componentId ?? '', depth, instanceDepth)
    for (const child of graph.getChildren(id)) {
      checkNestingDepth(depth + 1)
      layerIds.add(importedOriginalOf(graph, child).id)
      count++
      weight += instanceDepth
      if (weight > BASE_WEIGHT + WEIGHT_PER_LAYER * layerIds.size) {
        throw new Error('An instance expands to too many nodes')
      }
      visitContent(child.id, depth + 1, instanceDepth + (child.type === 'INSTANCE' ? 1 : 0))
    }
    openIds.delete(id)
  }
  const instanceDepth = ancestors.filter(({ type }) => type === 'INSTANCE').length + 1
  visitContent(sourceId, ancestors.length, instanceDepth)
  return count
}

function isEmptyInstance({ type, childIds }: SceneNode): boolean {
  return type === 'INSTANCE' && childIds.length === 0
}

function importedOriginalOf(graph: SceneGraph, node: SceneNode): SceneNode {
  if (node.source.format) return node
  const chain = componentChain(graph, node.id)
  return chain.find(({ source }) => source.format) ?? chain.at(-1)!
}
