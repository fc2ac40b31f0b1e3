/*
 * Turns a scope into a set of node ids, completes the set and has `cloneSubgraph` copy it. A page
 * contributes its subtree; a selection or single node contributes subtrees plus ancestors, which
 * keep the nodes in place. Main components are added next, since instances refer to them from
 * anywhere in the document. The result also names the page and the nodes to draw, as the copy
 * holds more than that.
 */
import { mainComponentOf } from '../../document/graph/instance-links'
import type { SceneGraph } from '../../document/graph/scene-graph'
import { ancestorsOf, pageOf, subtreeNodes } from '../../document/graph/traversal'
import type { NodeId } from '../../document/records/node-id'
import type { SceneNode } from '../../document/records/scene-node'
import { cloneSubgraph } from './clone-subgraph'

export type ExportScope =
  | { scope: 'document' }
  | { scope: 'page'; pageId: NodeId }
  | { scope: 'selection'; nodeIds: readonly NodeId[] }
  | { scope: 'node'; nodeId: NodeId }

export interface ExportSubgraph {
  /** A new graph; it shares only image bytes with its source. */
  graph: SceneGraph
  /**
   * Null for an empty selection, or when the page to draw does not exist.
   */
  pageId: NodeId | null
  /** The nodes to draw, in order. */
  nodeIds: NodeId[]
}

/** Copies the nodes of the scope and everything that drawing them needs into a graph of their own. */
export function buildExportScope(source: SceneGraph, scope: ExportScope): ExportSubgraph {
  switch (scope.scope) {
    case 'page': {
      // The root lies outside the page's subtree, so it is added by hand.
      const ids = new Set([source.rootId])
      addSubtree(source, ids, scope.pageId)
      const graph = cloneSubgraph(source, withMainComponents(source, ids))
      return pageSubgraph(graph, graph.getNode(scope.pageId))
    }
    case 'selection':
      return selectionSubgraph(source, scope.nodeIds)
    case 'node':
      return selectionSubgraph(source, [scope.nodeId])
    default: {
      // All nodes are listed, so main components need no search; only the first page is drawn.
      const graph = cloneSubgraph(source, new Set(source.nodes.keys()))
      return pageSubgraph(graph, graph.getPages()[0])
    }
  }
}

function pageSubgraph(graph: SceneGraph, page: SceneNode | undefined): ExportSubgraph {
  return { graph, pageId: page?.id ?? null, nodeIds: [...(page?.childIds ?? [])] }
}

function selectionSubgraph(source: SceneGraph, nodeIds: readonly NodeId[]): ExportSubgraph {
  const ids = new Set([source.rootId])
  for (const id of nodeIds) addWithAncestors(source, ids, id)
  const graph = cloneSubgraph(source, withMainComponents(source, ids))
  // The first id decides the page; `exportRaster` throws if another node lies elsewhere.
  const pageId = nodeIds[0] === undefined ? null : pageOf(source, nodeIds[0])
  // Keeps the caller's order and drops ids that were not found.
  return { graph, pageId, nodeIds: nodeIds.filter((id) => graph.nodes.has(id)) }
}

function addSubtree(graph: SceneGraph, ids: Set<NodeId>, id: NodeId): void {
  for (const node of subtreeNodes(graph, [id])) ids.add(node.id)
}

function addWithAncestors(graph: SceneGraph, ids: Set<NodeId>, id: NodeId): void {
  // Ancestors come without their other children, which `cloneSubgraph` then removes from the child
  // lists.
  for (const ancestor of ancestorsOf(graph, id)) ids.add(ancestor.id)
  addSubtree(graph, ids, id)
}

function withMainComponents(graph: SceneGraph, ids: Set<NodeId>): Set<NodeId> {
  // Iterating a set also visits what is added meanwhile, such as instances inside a component.
  for (const id of ids) {
    const node = graph.getNode(id)
    const main = node && mainComponentOf(graph, node)
    // Ancestors are included so that the component keeps its own page. The set grows only by nodes
    // of the graph and skips components it already has, so the loop ends even if components refer
    // to each other.
    if (main && !ids.has(main.id)) addWithAncestors(graph, ids, main.id)
  }
  return ids
}
