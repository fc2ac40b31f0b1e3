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
import { validateEnteredContainer } from '../navigation/entered-container'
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
  // In ascending order, each node finds all the siblings that stood before it.
  for (const { id, parentId, index, subtree } of entries.toSorted((a, b) => a.index - b.index)) {
    restoreSubtree(graph, subtree.get(id)!, parentId, subtree)
    graph.reorderChild(id, parentId, index)
  }
}

/** Deletes the selected nodes that are not locked. */
export function deleteSelected(context: EditorCommandContext): void {
  context.emitEditorEvent('history:will-change')
  const { graph, state } = context
  const selection = [...state.selectedIds]
  const entries = recordDeletedEntries(
    graph,
    existingNodes(graph, selection).filter((node) => !node.locked),
  )
  if (entries.length === 0) return
  const parentIds = new Set(entries.map((entry) => entry.parentId))

  function layOutParents(): void {
    for (const parentId of parentIds) context.runLayoutForNode(parentId)
  }

  context.undo.execute({
    label: 'Delete',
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
