import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'

function pageChildIds({ graph, state }: EditorCommandContext): NodeId[] {
  return graph.getChildren(state.currentPageId).map((node) => node.id)
}

/** Replaces the selection, or with `toggle` flips each id in it. */
export function select(context: EditorCommandContext, ids: Iterable<NodeId>, toggle = false): void {
  const selectedIds = new Set(toggle ? context.state.selectedIds : ids)
  if (toggle) {
    for (const id of ids) if (!selectedIds.delete(id)) selectedIds.add(id)
  }
  context.setSelectedIds(selectedIds)
}

export function clearSelection(context: EditorCommandContext): void {
  select(context, [])
}

export function selectAll(context: EditorCommandContext): void {
  select(context, pageChildIds(context))
}

export function selectInverse(context: EditorCommandContext): void {
  select(
    context,
    pageChildIds(context).filter((id) => !context.state.selectedIds.has(id)),
  )
}

/** Shallow copies of the selected nodes, in selection order. */
export function getSelectedNodes({ graph, state }: EditorCommandContext): SceneNode[] {
  return existingNodes(graph, state.selectedIds).map((node) => ({ ...node }))
}

/** A shallow copy of the node when exactly one is selected. */
export function getSelectedNode(context: EditorCommandContext): SceneNode | undefined {
  return context.state.selectedIds.size === 1 ? getSelectedNodes(context)[0] : undefined
}
