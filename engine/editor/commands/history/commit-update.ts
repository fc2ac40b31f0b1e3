import { type GeometryChanges, snapshotGeometry } from '../../../document/geometry/resize-geometry'
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { keysOf, pickKeys } from '../../../document/records/plain-data'
import type { BoundsRect } from '../../../document/records/point'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { withTextAutoResize } from '../nodes/text-auto-resize'
import { type ChangesById, changesEntry } from './changes-entry'

// A commit records what a drag has already changed in the graph.

const BOX_FIELDS = ['x', 'y', 'width', 'height'] as const
const OUTLINE_FIELDS = ['vectorNetwork', 'fillGeometry', 'strokeGeometry'] as const

/** The node's current box, with its outlines when `before` holds any. */
function geometryAfter(node: SceneNode, before: GeometryChanges): GeometryChanges {
  return OUTLINE_FIELDS.some((field) => field in before)
    ? snapshotGeometry(node)
    : pickKeys(node, BOX_FIELDS)
}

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
  const node = context.graph.getNode(id)
  if (!node) return
  const after = new Map([[id, geometryAfter(node, before)]])
  for (const child of existingNodes(context.graph, childrenBefore.keys()))
    after.set(child.id, snapshotGeometry(child))
  context.undo.push(
    changesEntry(
      context,
      'Resize',
      new Map<NodeId, NodeChanges>([[id, before], ...childrenBefore]),
      after,
      [id],
    ),
  )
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
  const after = pickKeys(node, keysOf(before))
  context.undo.push(changesEntry(context, label, new Map([[id, before]]), new Map([[id, after]])))
}
