import { parentOf } from '../geometry/node-transform'
import type { NodeId } from '../records/node-id'
import type { NodeLookup, SceneNode } from '../records/scene-node'

export interface TreeEntry {
  node: SceneNode
  depth: number
}

/** The nodes of the ids, in order; missing ones are skipped. */
export function existingNodes(graph: NodeLookup, ids: Iterable<NodeId>): SceneNode[] {
  const nodes: SceneNode[] = []
  for (const id of ids) {
    const node = graph.getNode(id)
    if (node) nodes.push(node)
  }
  return nodes
}

export function childrenOf(graph: NodeLookup, id: NodeId): SceneNode[] {
  return existingNodes(graph, graph.getNode(id)?.childIds ?? [])
}

/** The node's ancestors, nearest first. */
export function ancestorsOf(graph: NodeLookup, id: NodeId): SceneNode[] {
  const node = graph.getNode(id)
  const parent = node && parentOf(node, graph)
  return parent ? [parent, ...ancestorsOf(graph, parent.id)] : []
}

/** The id of the page that the node lies on. */
export function pageOf(graph: NodeLookup, id: NodeId): NodeId | null {
  return ancestorsOf(graph, id).find(({ type }) => type === 'CANVAS')?.id ?? null
}

/** The instances among the node and its ancestors, nearest first. */
export function enclosingInstances(graph: NodeLookup, id: NodeId): SceneNode[] {
  const nodes = [...existingNodes(graph, [id]), ...ancestorsOf(graph, id)]
  return nodes.filter(({ type }) => type === 'INSTANCE')
}

/** The node itself or its nearest ancestor that matches. */
export function closestNode(
  graph: NodeLookup,
  id: NodeId,
  matches: (node: SceneNode) => boolean,
): SceneNode | undefined {
  let node = graph.getNode(id)
  while (node && !matches(node)) node = parentOf(node, graph)
  return node
}

/** A node counts as its own descendant. */
export function isDescendant(graph: NodeLookup, id: NodeId, ancestorId: NodeId): boolean {
  return (
    id === ancestorId ||
    closestNode(graph, id, (node) => node.parentId === ancestorId) !== undefined
  )
}

/** The nodes, once each and in order, without those that lie inside another of them. */
export function outermostNodes(graph: NodeLookup, nodes: readonly SceneNode[]): SceneNode[] {
  const unique = new Set(nodes)
  return [...unique].filter(
    (node) => !closestNode(graph, node.id, (it) => it !== node && unique.has(it)),
  )
}

/** Everything below the node, each parent before its children. */
export function flattenTree(graph: NodeLookup, startId: NodeId, startDepth = 0): TreeEntry[] {
  const entries: TreeEntry[] = []
  function visit(id: NodeId, depth: number): void {
    for (const node of childrenOf(graph, id)) {
      entries.push({ node, depth })
      if (node.childIds.length > 0) visit(node.id, depth + 1)
    }
  }
  visit(startId, startDepth)
  return entries
}

/** Everything below the node, each parent before its children. */
export function descendantsOf(graph: NodeLookup, id: NodeId): SceneNode[] {
  return flattenTree(graph, id).map(({ node }) => node)
}

/** The nodes of the ids and everything below them, each parent before its children. */
export function subtreeNodes(graph: NodeLookup, ids: Iterable<NodeId>): SceneNode[] {
  return existingNodes(graph, ids).flatMap((node) => [node, ...descendantsOf(graph, node.id)])
}

/** Counts every id listed below the node, also those whose node is missing. */
export function countDescendants(graph: NodeLookup, id: NodeId): number {
  let count = 0
  const stack = [id]
  for (let next = stack.pop(); next !== undefined; next = stack.pop()) {
    const childIds = graph.getNode(next)?.childIds ?? []
    count += childIds.length
    for (const childId of childIds) stack.push(childId)
  }
  return count
}
