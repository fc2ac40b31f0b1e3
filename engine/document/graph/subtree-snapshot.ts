import { copyNode } from '../records/copy-node'
import type { NodeId } from '../records/node-id'
import type { NodeLookup, SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'
import { subtreeNodes } from './traversal'

/** Deep copies of a node and its descendants, each parent before its children. */
export type SubtreeSnapshot = ReadonlyMap<NodeId, SceneNode>

/** Empty for a missing node. */
export function snapshotSubtree(graph: NodeLookup, id: NodeId): SubtreeSnapshot {
  return new Map(subtreeNodes(graph, [id]).map((node) => [node.id, copyNode(node)]))
}

/**
 * Recreates a snapshot's record and its descendants with their ids, on top of the parent's
 * children.
 */
export function restoreSubtree(
  graph: GraphCore,
  record: SceneNode,
  parentId: NodeId,
  snapshot: SubtreeSnapshot,
): void {
  // Copied again, so that the snapshot can be restored any number of times.
  graph.createNode(record.type, parentId, copyNode(record))
  for (const childId of record.childIds) {
    const child = snapshot.get(childId)
    if (child) restoreSubtree(graph, child, record.id, snapshot)
  }
}
