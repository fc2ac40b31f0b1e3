/*
 * Copies a subtree under another parent, giving each node a new id. The nodes are created parent
 * first, while a map from old to new ids fills up. The later steps depend on the complete map:
 * override keys are rewritten through it, and a copy taken out of an instance gets that instance's
 * overrides under its new ids.
 */
import { remapOverrideKeys } from '../records/component-fields'
import { copyNodeFields } from '../records/copy-node'
import type { NodeId } from '../records/node-id'
import { definedEntries } from '../records/plain-data'
import type { SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'
import { followsComponent, ownerOf } from './instance-links'
import { recordFieldEdits } from './own-edits'
import { releaseFromInstance } from './release-copies'
import { syncInstance } from './sync-instances'
import { INSTANCE_SYNCED_FIELDS } from './synced-fields'
import { childrenOf, existingNodes, isDescendant } from './traversal'

/** `topFields` replace those of the subtree's root. */
export function cloneTree(
  graph: GraphCore,
  id: NodeId,
  parentId: NodeId,
  topFields: Partial<SceneNode>,
): SceneNode | null {
  const original = graph.getNode(id)
  // A parent inside the subtree is refused, because the walk would reach the copies that it is
  // adding.
  if (!original || isDescendant(graph, parentId, id)) return null
  const copyIds = new Map<NodeId, NodeId>()

  function clone(node: SceneNode, targetId: NodeId, extra?: Partial<SceneNode>): SceneNode {
    const fields = copyNodeFields(node)
    // This writes to the copied fields, so `copyNodeFields` must not share `source` with the
    // original.
    fields.source.id = null
    fields.source.orderKey = null
    const copy = graph.createNode(node.type, targetId, Object.assign(fields, extra))
    copyIds.set(node.id, copy.id)
    for (const child of childrenOf(graph, node.id)) clone(child, copy.id)
    return copy
  }

  const top = clone(original, parentId, definedEntries(topFields))
  const copies = existingNodes(graph, copyIds.values())
  for (const copy of copies) {
    // This waits until all nodes exist, since a key may name a node that is cloned later than the
    // one holding it.
    copy.overrides = remapOverrideKeys(copy.overrides, copyIds)
  }
  const owner = ownerOf(graph, original)
  if (owner) releaseFromInstance(graph, top, remapOverrideKeys(owner.overrides, copyIds))
  // An instance inside its own component lacks content that it can have outside of it.
  if (copies.some(({ type }) => type === 'COMPONENT'))
    for (const copy of copies) if (followsComponent(graph, copy)) syncInstance(graph, copy)
  recordFieldEdits(
    graph,
    top,
    new Set(INSTANCE_SYNCED_FIELDS.filter((field) => field in topFields)),
  )
  return top
}
