import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { pickKeys } from '../../../document/records/plain-data'
import type { Point } from '../../../document/records/point'
import type { NodeChanges, NodeFields, NodeLookup } from '../../../document/records/scene-node'
import type { UndoEntry } from '../../../document/undo/undo-manager'
import type { EditorCommandContext } from '../../command-context'

export type ChangesById = ReadonlyMap<NodeId, NodeChanges>

/** Current field values of the nodes that exist. Not copied: nodes replace their lists whole. */
export function captureFields<Field extends keyof NodeFields>(
  graph: NodeLookup,
  ids: Iterable<NodeId>,
  fields: readonly Field[],
): Map<NodeId, Pick<NodeFields, Field>> {
  return new Map(existingNodes(graph, ids).map((node) => [node.id, pickKeys(node, fields)]))
}

/** The nodes' positions, each in its parent's coordinates. */
export function capturePositions(graph: NodeLookup, ids: Iterable<NodeId>): Map<NodeId, Point> {
  return captureFields(graph, ids, ['x', 'y'])
}

/** Updates all nodes, then runs the layout for `layoutIds`. */
export function applyChanges(
  context: EditorCommandContext,
  changesById: ChangesById,
  layoutIds: Iterable<NodeId> = changesById.keys(),
): void {
  for (const [id, changes] of changesById) context.graph.updateNode(id, changes)
  for (const id of layoutIds) context.runLayoutForNode(id)
}

/** An entry that switches between two sets of field values; by default it lays out every node. */
export function changesEntry(
  context: EditorCommandContext,
  label: string,
  before: ChangesById,
  after: ChangesById,
  layoutIds?: readonly NodeId[],
): UndoEntry {
  return {
    label,
    forward: () => applyChanges(context, after, layoutIds),
    inverse: () => applyChanges(context, before, layoutIds),
  }
}

/** Records a move that was already made, from `before` to where the nodes are now. */
export function pushPositionsEntry(
  context: EditorCommandContext,
  label: string,
  before: ReadonlyMap<NodeId, Point>,
): void {
  const after = capturePositions(context.graph, before.keys())
  if (after.size === 0) return
  const positions = new Map([...before].map(([id, { x, y }]) => [id, { x, y }]))
  context.undo.push(changesEntry(context, label, positions, after))
}
