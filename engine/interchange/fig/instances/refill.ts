/*
 * Replaces the content of an instance without losing the nodes that were cloned from the old
 * content. The steps run in a fixed order: `emptyInstance` notes the descendants and deletes them,
 * `fillInstance` clones the source's children, and `repointClones` finds each replacement by its
 * position. The last two share a `CloneIndex`, which has to know the new clones before any are
 * relinked.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode, SceneNodeType } from '../../../document/records/scene-node'
import {
  type CloneIndex,
  clonesOf,
  completeCloneIndex,
  indexClones,
  indexSubtreeClones,
} from './clone-index'
import type { InstanceResolutionContext } from './context'
import { syncedFieldsFrom } from './copy-fields'
import { assertWithinNodeLimit, measureFill } from './node-limit'
import { liesInOwnComponent } from './populate'
import { type ChildPath, nodeAtPath, subtreeOf } from './tree-walks'
import { countWork } from './work-limit'

/**
 * A path lists child positions from the instance down: [1, 0] is the first child of the second
 * child.
 */
export type DescendantSnapshot = { id: NodeId; path: ChildPath; type: SceneNodeType }[]

export function snapshotDescendants(
  graph: SceneGraph,
  id: NodeId,
  parentPath: ChildPath = [],
): DescendantSnapshot {
  return graph.getChildren(id).flatMap((child, index) => {
    const path = [...parentPath, index]
    return [{ id: child.id, path, type: child.type }, ...snapshotDescendants(graph, child.id, path)]
  })
}

/** Deletes the instance's children and returns where they were, for `repointClones`. */
export function emptyInstance(graph: SceneGraph, instance: SceneNode): DescendantSnapshot {
  // The snapshot must come before the deletion, which takes the paths away. The loop runs over a
  // copy of the child list, since deleting changes the list.
  const snapshot = snapshotDescendants(graph, instance.id)
  for (const childId of [...instance.childIds]) graph.deleteNode(childId)
  return snapshot
}

export function fillInstance(
  context: InstanceResolutionContext,
  instance: SceneNode,
  sourceId: NodeId,
  index: CloneIndex,
): void {
  const { graph, activeNodeIds, nodeLimit } = context
  if (liesInOwnComponent(graph, instance)) return
  // Measured in advance, so that a fill that is too large fails before it creates a node.
  const count = measureFill(graph, instance.id, sourceId)
  assertWithinNodeLimit(graph.nodes.size + count, nodeLimit)
  graph.populateInstanceChildren(instance.id, sourceId, 'fig-import')
  countWork(context, 'create', count)
  indexSubtreeClones(graph, instance.id, index)
  // The new clones join the scope, or they would not be repointed when their sources are refilled.
  if (activeNodeIds) for (const { id } of subtreeOf(graph, instance.id)) activeNodeIds.add(id)
}

/** Relinks the clones of the instance's deleted descendants to their replacements. */
export function repointClones(
  context: InstanceResolutionContext,
  instanceId: NodeId,
  snapshot: DescendantSnapshot,
  index: CloneIndex,
): void {
  const { graph, activeNodeIds } = context
  completeCloneIndex(graph, index, activeNodeIds)
  for (const entry of snapshot) {
    const replacement = nodeAtPath(graph, instanceId, entry.path)
    // Where the new content has no node of the same type at this position, the old node's clones
    // are left as they are.
    if (replacement?.type !== entry.type) continue
    // Covers clones that still name the deleted node and those that already name its replacement.
    const sourceIds = [entry.id, replacement.id]
    const candidateIds = new Set([
      ...sourceIds.flatMap((id) => [...clonesOf(index, id)]),
      ...sourceIds.flatMap((id) => [...(graph.instanceIndex.get(id) ?? [])]),
    ])
    countWork(context, 'copy', candidateIds.size)
    for (const id of candidateIds) {
      const clone = graph.getNode(id)
      // The index may list a clone under a link that it has since given up, so its present
      // `componentId` decides.
      if (!clone?.componentId || !sourceIds.includes(clone.componentId)) continue
      graph.updateNode(id, syncedFieldsFrom(replacement, replacement.id))
      indexClones(index, [clone])
    }
  }
}
