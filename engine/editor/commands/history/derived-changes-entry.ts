import { moveToSlots } from '../../../document/graph/child-slots'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { ancestorsOf, existingNodes } from '../../../document/graph/traversal'
import { styleLinksOf } from '../../../document/graph/update-node'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import type { UndoEntry } from '../../../document/undo/undo-manager'
import type { EditorCommandContext } from '../../command-context'
import type { DerivedChanges } from '../../derived-change-recorder'
import { type DeletedEntry, recordDeletedEntries, restoreDeletedEntries } from '../structure/delete'

/** The entry, extended to revert the derived changes of the command that records it. */
export function withDerivedChanges(context: EditorCommandContext, entry: UndoEntry): UndoEntry {
  const recorder = context.derivedChanges
  const changes = recorder.take(!context.undo.isBatching && !entry.coalesceKey)
  let removedCopies: DeletedEntry[] = []
  return {
    ...entry,
    forward() {
      entry.forward()
      // The next sync would recreate the copies under new ids, which later entries don't know.
      const copies = recorder.coversSync(changes)
        ? removedCopies
        : removedCopies.filter((copy) => isMissingFromParent(context.graph, copy))
      restoreDeletedEntries(context, copies)
      recorder.discard()
    },
    inverse() {
      // Another sync would overwrite the instances' own values a second time.
      recorder.isSyncSuspended = recorder.coversSync(changes)
      try {
        removedCopies = revert(context.graph, changes)
        entry.inverse()
        catchUp(context, changes)
      } finally {
        recorder.isSyncSuspended = false
        recorder.discard()
      }
    },
  }
}

/** Reverts the derived changes and returns the instance copies that this removed. */
function revert(graph: SceneGraph, { overwritten, copyIds }: DerivedChanges): DeletedEntry[] {
  const copies = recordDeletedEntries(graph, existingNodes(graph, copyIds))
  for (const { id } of copies) graph.deleteNode(id)
  graph.preserveSourceMetadataDuring(() => {
    for (const node of existingNodes(graph, overwritten.keys()))
      restoreValues(graph, node, overwritten.get(node.id)!)
  })
  return copies
}

function restoreValues(
  graph: SceneGraph,
  node: SceneNode,
  { childIds = [], ...fields }: Partial<SceneNode>,
): void {
  // The sync detached no shared style, so reverting it must not either.
  graph.updateNode(node.id, { ...styleLinksOf(node), ...fields })
  const children = existingNodes(graph, childIds).filter(({ parentId }) => parentId === node.id)
  moveToSlots(graph, new Map(children.map(({ id }, index) => [id, { parentId: node.id, index }])))
}

/**
 * Reruns layout and sync. An edit without an undo entry, such as hiding a node, may have made the
 * restored values stale.
 */
function catchUp(
  context: EditorCommandContext,
  { overwritten, componentIds }: DerivedChanges,
): void {
  const { graph } = context
  const layoutRootId = (id: NodeId) =>
    ancestorsOf(graph, id).findLast(({ layoutMode }) => layoutMode !== 'NONE')?.id ?? id
  for (const id of new Set([...overwritten.keys()].map(layoutRootId))) context.runLayoutForNode(id)
  // The update event schedules the component's sync.
  for (const id of componentIds) graph.updateNode(id, {})
}

/** False when the parent is gone, or when a sync has copied the same original into it again. */
function isMissingFromParent(graph: SceneGraph, { id, parentId, subtree }: DeletedEntry): boolean {
  const originalId = subtree.get(id)?.componentId
  return (
    graph.getNode(parentId) !== undefined &&
    graph.getChildren(parentId).every(({ componentId }) => componentId !== originalId)
  )
}
