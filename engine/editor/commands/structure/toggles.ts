/*
 * Flips the visibility or lock of one node or of the selection. The selection commands call the
 * single-node ones for each id, so nodes in a mixed selection swap states and do not end up alike.
 */
import type { NodeId } from '../../../document/records/node-id'
import type { EditorCommandContext } from '../../command-context'

// No command in this file records an undo entry.

export function toggleNodeVisibility(context: EditorCommandContext, id: NodeId): void {
  const node = context.graph.getNode(id)
  if (!node) return
  context.graph.updateNode(id, { visible: !node.visible })
  // Runs after the update, so the parent is laid out with the new visibility.
  if (node.parentId) context.runLayoutForNode(node.parentId)
}

export function toggleNodeLock({ graph }: EditorCommandContext, id: NodeId): void {
  const node = graph.getNode(id)
  if (node) graph.updateNode(id, { locked: !node.locked })
}

export function toggleVisibility(context: EditorCommandContext): void {
  for (const id of context.state.selectedIds) toggleNodeVisibility(context, id)
}

export function toggleLock(context: EditorCommandContext): void {
  for (const id of context.state.selectedIds) toggleNodeLock(context, id)
}
