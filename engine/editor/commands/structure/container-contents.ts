import { type ChildSlot, childSlotOf, moveToSlots } from '../../../document/graph/child-slots'
import { existingNodes } from '../../../document/graph/traversal'
import { copyNode } from '../../../document/records/copy-node'
import type { NodeId } from '../../../document/records/node-id'
import { keysOf, pickKeys } from '../../../document/records/plain-data'
import type { NodeLookup, SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { captureFields } from '../history/changes-entry'
import { capturePlacements } from '../history/placements'
import { validateEnteredContainer } from '../navigation/entered-container'

// Wrapping and ungrouping are each other's inverse: both switch between two arrangements.

const ARRANGED_FIELDS = [
  ...(['x', 'y', 'width', 'height', 'rotation', 'flipX', 'flipY'] as const),
  // The layout scales these together with the box.
  ...(['vectorNetwork', 'fillGeometry', 'strokeGeometry'] as const),
]

/** Where some nodes are in the tree and in their parent. */
interface Arrangement {
  slots: ReadonlyMap<NodeId, ChildSlot>
  fields: ReadonlyMap<NodeId, Pick<SceneNode, (typeof ARRANGED_FIELDS)[number]>>
}

/** A deleted container, without its children. */
export interface RemovedContainer extends ChildSlot {
  record: SceneNode
}

export function captureArrangement(graph: NodeLookup, ids: readonly NodeId[]): Arrangement {
  return {
    slots: capturePlacements(graph, ids),
    fields: captureFields(graph, ids, ARRANGED_FIELDS),
  }
}

export function restoreArrangement(
  { graph }: EditorCommandContext,
  { slots, fields }: Arrangement,
): void {
  moveToSlots(graph, slots)
  for (const node of existingNodes(graph, fields.keys())) {
    const values = fields.get(node.id)!
    const changed = keysOf(values).filter((field) => values[field] !== node[field])
    if (changed.length > 0) graph.updateNode(node.id, pickKeys(values, changed))
  }
}

/** Deletes a container after moving its children on top of its siblings. */
export function removeContainer(
  context: EditorCommandContext,
  id: NodeId,
): RemovedContainer | null {
  const { graph } = context
  const container = graph.getNode(id)
  const slot = container && childSlotOf(graph, container)
  if (!slot) return null
  const record = copyNode(container)
  for (const childId of record.childIds) graph.reparentNode(childId, slot.parentId)
  graph.deleteNode(id)
  validateEnteredContainer(context)
  return { ...slot, record }
}

/** Recreates the container, empty, with its id and at its index. */
export function restoreContainer(
  { graph }: EditorCommandContext,
  { record, parentId, index }: RemovedContainer,
): void {
  graph.createNode(record.type, parentId, copyNode(record))
  graph.reorderChild(record.id, parentId, index)
}
