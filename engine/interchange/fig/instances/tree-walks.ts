import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'

/** Pairs the two nodes' children by index, up to the length of the shorter list. */
export function childPairs(
  graph: SceneGraph,
  a: SceneNode,
  b: SceneNode,
): [SceneNode, SceneNode][] {
  const others = graph.getChildren(b.id)
  return graph
    .getChildren(a.id)
    .slice(0, others.length)
    .map((child, index) => [child, others[index]!])
}

/** Child positions that lead from a node down to one of its descendants. */
export type ChildPath = readonly number[]

export function nodeAtPath(graph: SceneGraph, id: NodeId, path: ChildPath): SceneNode | undefined {
  return path.reduce((node, index) => graph.getNode(node?.childIds[index] ?? ''), graph.getNode(id))
}

/** The node and its descendants in pre-order. */
export function* subtreeOf(graph: SceneGraph, id: NodeId): Generator<SceneNode> {
  const node = graph.getNode(id)
  if (!node) return
  yield node
  for (const childId of node.childIds) yield* subtreeOf(graph, childId)
}

const MAX_CHAIN_STEPS = 10

/** The node, its source, the source's source and so on, within the step limit. */
export function componentChain(graph: SceneGraph, id: NodeId | null): SceneNode[] {
  const chain: SceneNode[] = []
  let node = graph.getNode(id ?? '')
  for (; node && chain.length < MAX_CHAIN_STEPS; node = graph.getMainComponent(node.id)) {
    chain.push(node)
  }
  return chain
}
