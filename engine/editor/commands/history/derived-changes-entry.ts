import { ancestorsOf, existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { NodeLookup } from '../../../document/records/scene-node'
import type { UndoEntry } from '../../../document/undo/undo-manager'
import type { EditorCommandContext } from '../../command-context'
import { type DeletedEntry, recordDeletedEntries, restoreDeletedEntries } from '../structure/delete'

/** The entry, extended to take back the derived changes of the command that records it. */
export function withDerivedChanges(context: EditorCommandContext, entry: UndoEntry): UndoEntry {
  const changes = context.derivedChanges.take()
  let removedCopies: DeletedEntry[] = []
  return {
    ...entry,
    forward() {
      entry.forward()
      // The next sync would create them under new ids, which later entries don't know.
      const copies = removedCopies.filter(({ parentId }) => context.graph.getNode(parentId))
      restoreDeletedEntries(context, copies)
      context.derivedChanges.discard()
    },
    inverse() {
      const { graph } = context
      for (const [id, values] of changes.overwritten) graph.updateNode(id, values)
      removedCopies = recordDeletedEntries(graph, existingNodes(graph, changes.copyIds))
      for (const { id } of removedCopies) graph.deleteNode(id)
      entry.inverse()
      // Edits without an entry, such as hiding a layer, may have outdated the restored boxes.
      const rootIds = [...changes.overwritten.keys()].map((id) => layoutRootId(graph, id))
      for (const id of new Set(rootIds)) context.runLayoutForNode(id)
      context.derivedChanges.discard()
    },
  }
}

/** The node's outermost ancestor with auto layout, else the node itself. */
function layoutRootId(graph: NodeLookup, id: NodeId): NodeId {
  return ancestorsOf(graph, id).findLast(({ layoutMode }) => layoutMode !== 'NONE')?.id ?? id
}
