import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { EditorCommandContext } from '../../command-context'
import { validateEnteredContainer } from '../navigation/entered-container'
import { select } from '../navigation/selection'
import { type DeletedEntry, recordDeletedEntries, restoreDeletedEntries } from '../structure/delete'

interface Replacement {
  label: string
  /** The new top-level nodes, which are in the graph already. */
  addedIds: readonly NodeId[]
  /** The nodes to delete, recorded before the new ones took their places among the siblings. */
  replaced?: readonly DeletedEntry[]
  /** The node to lay out after the change, and after each undo and redo. */
  layoutId: NodeId
}

/**
 * Completes an insertion: deletes what it replaces, selects the new nodes and records one entry.
 */
export function commitReplacement(
  context: EditorCommandContext,
  { label, addedIds, replaced = [], layoutId }: Replacement,
): void {
  const { graph } = context
  const selection = [...context.state.selectedIds]

  function exchange(
    outgoing: readonly DeletedEntry[],
    incoming: readonly DeletedEntry[],
    selectedIds: readonly NodeId[],
  ): void {
    for (const { id } of outgoing.toReversed()) context.graph.deleteNode(id)
    restoreDeletedEntries(context, incoming)
    context.runLayoutForNode(layoutId)
    validateEnteredContainer(context)
    select(context, selectedIds)
  }

  exchange(replaced, [], addedIds)
  const added = recordDeletedEntries(graph, existingNodes(graph, addedIds))
  context.undo.push({
    label,
    forward: () => exchange(replaced, added, addedIds),
    inverse: () => exchange(added, replaced, selection),
  })
}
