import { type ChildSlot, childSlotOf } from '../../../document/graph/child-slots'
import {
  restoreSubtree,
  type SubtreeSnapshot,
  snapshotSubtree,
} from '../../../document/graph/subtree-snapshot'
import { existingNodes, outermostNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { NodeLookup, SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'
import { validateEnteredContainer } from '../navigation/entered-container'
import { populateInstancesOf } from '../navigation/populate-page'
import { clearSelection, select } from '../navigation/selection'

/** What it takes to bring a deleted node back. */
export interface DeletedEntry extends ChildSlot {
  id: NodeId
  subtree: SubtreeSnapshot
}

/** Call before deleting any of the nodes. A node inside another of them gets no entry. */
export function recordDeletedEntries(
  graph: NodeLookup,
  nodes: readonly SceneNode[],
): DeletedEntry[] {
  return outermostNodes(graph, nodes).flatMap((node) => {
    const slot = childSlotOf(graph, node)
    return slot ? { ...slot, id: node.id, subtree: snapshotSubtree(graph, node.id) } : []
  })
}

export function restoreDeletedEntries(
  { graph }: EditorCommandContext,
  entries: readonly DeletedEntry[],
): void {
  // Nodes are restored by ascending index, so that the siblings below each one already exist.
  for (const { id, parentId, index, subtree } of entries.toSorted((a, b) => a.index - b.index)) {
    restoreSubtree(graph, subtree.get(id)!, parentId, subtree)
    graph.reorderChild(id, parentId, index)
  }
}

/** Deletes the selected nodes that are not locked. */
export function deleteSelected(context: EditorCommandContext): void {
  finishEdits(context)
  const selected = existingNodes(context.graph, context.state.selectedIds)
  deleteNodes(
    context,
    selected.filter((node) => !node.locked),
    'Delete',
  )
}

/** Deletes the nodes and clears the selection, as one undo step. */
export function deleteNodes(
  context: EditorCommandContext,
  nodes: readonly SceneNode[],
  label: string,
): void {
  const selection = [...context.state.selectedIds]
  const entries = recordDeletedEntries(context.graph, nodes)
  if (entries.length === 0) return
  populateInstancesOf(
    context,
    entries.map(({ id }) => id),
  )
  const parentIds = new Set(entries.map((entry) => entry.parentId))

  function layOutParents(): void {
    for (const parentId of parentIds) context.runLayoutForNode(parentId)
  }

  context.undo.execute({
    label,
    forward() {
      for (const { id } of entries) context.graph.deleteNode(id)
      layOutParents()
      validateEnteredContainer(context)
      clearSelection(context)
    },
    inverse() {
      restoreDeletedEntries(context, entries)
      layOutParents()
      select(context, selection)
    },
  })
}
