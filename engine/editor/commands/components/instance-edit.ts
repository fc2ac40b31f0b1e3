import { moveToSlots } from '../../../document/graph/child-slots'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { type SubtreeSnapshot, snapshotSubtree } from '../../../document/graph/subtree-snapshot'
import { copyFieldValues } from '../../../document/graph/synced-fields'
import { copyNode } from '../../../document/records/copy-node'
import type { NodeId } from '../../../document/records/node-id'
import { keysOf, omitKeys, valuesEqual } from '../../../document/records/plain-data'
import type { SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'

/**
 * Runs an edit that changes fields in an instance or swaps components in it, as one undo step.
 * Swapping back would restore neither all edits nor the ids that undo entries refer to, so undo and
 * redo switch between two snapshots.
 */
export function editInstanceWithUndo(
  context: EditorCommandContext,
  label: string,
  id: NodeId,
  edit: () => void,
): void {
  const before = snapshotSubtree(context.graph, id)
  edit()
  context.runLayoutForNode(id)
  const after = snapshotSubtree(context.graph, id)
  const transition = (from: SubtreeSnapshot, to: SubtreeSnapshot) => () => {
    applyDifference(context.graph, from, to)
    context.runLayoutForNode(id)
    context.requestRender()
  }
  context.undo.push({
    label,
    forward: transition(before, after),
    inverse: transition(after, before),
  })
  context.requestRender()
}

function applyDifference(graph: SceneGraph, from: SubtreeSnapshot, to: SubtreeSnapshot): void {
  for (const id of from.keys()) if (!to.has(id)) graph.deleteNode(id)
  for (const record of to.values()) {
    // A layer that survives may have been deleted with the parent that it was moved out of.
    const previous = graph.getNode(record.id) && from.get(record.id)
    if (previous) updateChangedFields(graph, previous, record)
    else if (record.parentId && graph.getNode(record.parentId))
      graph.createNode(record.type, record.parentId, copyNode(record))
  }
  for (const { id: parentId, childIds } of to.values())
    moveToSlots(graph, new Map(childIds.map((id, index) => [id, { parentId, index }])))
}

function updateChangedFields(graph: SceneGraph, from: SceneNode, to: SceneNode): void {
  const fields = keysOf(omitKeys(to, ['id', 'parentId', 'childIds', 'source']))
  const changed = fields.filter((field) => !valuesEqual(from[field], to[field]))
  if (changed.length > 0) graph.updateNode(to.id, copyFieldValues(to, changed))
}
