/*
 * Records resizes, rotations and other field updates as undo entries. The caller supplies only the
 * earlier values; the current values of the same fields are read from the graph, so undo and redo
 * cover the same fields. Call a commit after the graph holds the final values.
 */
import type { GeometryChanges } from '../../../document/geometry/resize-geometry'
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { keysOf, pickKeys } from '../../../document/records/plain-data'
import type { BoundsRect } from '../../../document/records/point'
import type { NodeChanges } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { withTextAutoResize } from '../nodes/text-auto-resize'
import { type ChangesById, changesEntry } from './changes-entry'

// A commit records what a drag has already changed in the graph.

export function commitResize(
  context: EditorCommandContext,
  id: NodeId,
  before: GeometryChanges,
): void {
  commitGroupResize(context, id, before, new Map())
}

/** Records the resize of a container together with the descendants that followed it. */
export function commitGroupResize(
  context: EditorCommandContext,
  id: NodeId,
  before: BoundsRect,
  childrenBefore: ChangesById,
): void {
  if (!context.graph.getNode(id)) return
  // Later pairs win in a map, so an item for `id` in `childrenBefore` would replace `before`.
  const changesBefore = new Map<NodeId, NodeChanges>([[id, before], ...childrenBefore])
  const after = new Map(
    existingNodes(context.graph, changesBefore.keys()).map((it) => [
      it.id,
      pickKeys(it, keysOf(changesBefore.get(it.id)!)),
    ]),
  )
  // Layout is requested for the container alone, not for each recorded descendant.
  context.undo.push(changesEntry(context, 'Resize', changesBefore, after, [id]))
}

export function commitRotation(
  context: EditorCommandContext,
  id: NodeId,
  rotationBefore: number,
): void {
  commitNodeUpdate(context, id, { rotation: rotationBefore }, 'Rotate')
}

/** `valuesBefore` holds the earlier values of the fields that changed. */
export function commitNodeUpdate(
  context: EditorCommandContext,
  id: NodeId,
  valuesBefore: NodeChanges,
  label = 'Update',
): void {
  const node = context.graph.getNode(id)
  if (!node) return
  const before = withTextAutoResize(node, valuesBefore)
  // The keys come from `before`, not `valuesBefore`, so a field that `withTextAutoResize` adds is
  // repeated by redo as well.
  const after = pickKeys(node, keysOf(before))
  context.undo.push(changesEntry(context, label, new Map([[id, before]]), new Map([[id, after]])))
}
