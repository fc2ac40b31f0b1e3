/*
 * Gives commands read access to the nodes, images, pages and layer tree of the current graph, and
 * swaps that graph for another. The readers take the graph from the context on each call, so they
 * see the new document as soon as it is assigned.
 */
import type { SceneGraph } from '../../document/graph/scene-graph'
import type { TreeEntry } from '../../document/graph/traversal'
import type { NodeId } from '../../document/records/node-id'
import type { SceneNode } from '../../document/records/scene-node'
import type { EditorCommandContext } from '../command-context'
import { clearPageViewports } from './navigation/switch-page'

export function getNode({ graph }: EditorCommandContext, id: NodeId): SceneNode | undefined {
  return graph.getNode(id)
}

export function getImage({ graph }: EditorCommandContext, hash: string): Uint8Array | undefined {
  return graph.images.get(hash)
}

export function getChildren({ graph }: EditorCommandContext, id: NodeId): SceneNode[] {
  return graph.getChildren(id)
}

export function getPages({ graph }: EditorCommandContext, includeInternal = false): SceneNode[] {
  return graph.getPages(includeInternal)
}

export function getLayerTree({ graph, state }: EditorCommandContext): TreeEntry[] {
  return graph.flattenTree(state.currentPageId)
}

/** Shows the first page of another document. The undo history, pan and zoom stay. */
export function replaceGraph(context: EditorCommandContext, graph: SceneGraph): void {
  const { state } = context
  const oldPageId = state.currentPageId
  context.graph = graph
  context.subscribeToGraph()
  for (const renderer of context.canvases.renderers) renderer.invalidateGraph(graph)
  // A graph that lists no pages falls back to its root id.
  state.currentPageId = graph.getPages()[0]?.id ?? graph.rootId
  context.setSelectedIds(new Set())
  state.hoveredNodeId = null
  clearPageViewports(context)
  context.emitEditorEvent('graph:replaced', graph)
  // Two documents may use the same page id. Then only `graph:replaced` tells listeners that the
  // content is different.
  if (state.currentPageId !== oldPageId)
    context.emitEditorEvent('page:changed', state.currentPageId, oldPageId)
  context.requestRender()
}
