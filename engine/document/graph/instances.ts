/*
 * Creates instances of components, looks them up and detaches them. Creation copies the
 * component's synced fields and then its layers, each copy naming its original in `componentId`,
 * the link that later lookups follow. When a component or a nested instance in it stops being a
 * source, the edits it had made are recorded in the instances that still show them.
 */
import { copyIdOfKey, nodeIdsOfField } from '../records/component-fields'
import { type CopyMode, copyNodeFields } from '../records/copy-node'
import type { NodeId } from '../records/node-id'
import { definedEntries } from '../records/plain-data'
import type { NodeFields, SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'
import { inheritedValue } from './inherited-fields'
import { unindexInstance } from './instance-index'
import {
  followsComponent,
  isInstanceOfComponent,
  originalIdOf,
  originalIdsOf,
  ownerOf,
} from './instance-links'
import { recordFieldEdits, recordOwnEdits, removalKeyOf, setOverrides } from './own-edits'
import { releaseContent, releaseCopiesFromOutside, releaseFromInstance } from './release-copies'
import { copyInstanceSyncedFields, INSTANCE_SYNCED_FIELDS } from './synced-fields'
import { childrenOf, existingNodes, isDescendant } from './traversal'

// An instance inside its own component would copy itself without end, so that is always rejected.

/** The fields for a copy of a component's node; its `componentId` names the original. */
export function instanceCopyFields(original: SceneNode, mode: CopyMode = 'deep'): NodeFields {
  const fields = copyNodeFields(original, original.id, mode)
  // The edits in a nested instance belong to the component.
  fields.overrides = {}
  fields.type = inheritedValue(original, 'type')
  return fields
}

/**
 * Creates each copy before descending, because its children need its id as their parent. Callers
 * have to rule out a target inside the source.
 */
function copyChildrenInto(
  graph: GraphCore,
  sourceId: NodeId,
  targetId: NodeId,
  mode?: CopyMode,
): void {
  for (const original of childrenOf(graph, sourceId)) {
    const fields = instanceCopyFields(original, mode)
    const copy = graph.createNode(fields.type, targetId, fields)
    copyChildrenInto(graph, original.id, copy.id, mode)
  }
}

export function createInstance(
  graph: GraphCore,
  componentId: NodeId,
  parentId: NodeId,
  overrides: Partial<SceneNode>,
): SceneNode | null {
  const component = graph.getNode(componentId)
  if (component?.type !== 'COMPONENT' || isDescendant(graph, parentId, componentId)) return null
  // Later entries win, so the caller's values replace the inherited ones.
  const instance = graph.createNode('INSTANCE', parentId, {
    ...copyInstanceSyncedFields(component),
    name: component.name,
    componentId,
    ...definedEntries(overrides),
  })
  copyChildrenInto(graph, componentId, instance.id)
  // A passed field is an edit only if it differs: a width of 80 for a component that is 80 wide
  // leaves no override.
  recordFieldEdits(
    graph,
    instance,
    new Set(INSTANCE_SYNCED_FIELDS.filter((field) => field in overrides)),
  )
  return instance
}

/**
 * Adds to the children that are already there, so the instance should be empty. Unlike
 * `createInstance` it records no edits.
 */
export function populateInstanceChildren(
  graph: GraphCore,
  instanceId: NodeId,
  componentId: NodeId,
  mode: CopyMode,
): void {
  if (
    graph.getNode(instanceId)?.type !== 'INSTANCE' ||
    isDescendant(graph, instanceId, componentId)
  )
    return
  copyChildrenInto(graph, componentId, instanceId, mode)
}

/**
 * Goes one step only: for a layer copied into an instance this is its original, not a component.
 * `mainComponentOf` follows the whole chain.
 */
export function getMainComponent(graph: GraphCore, id: NodeId): SceneNode | undefined {
  const componentId = graph.getNode(id)?.componentId
  return componentId ? graph.getNode(componentId) : undefined
}

/**
 * Finds direct links only. The copy of a nested instance is listed under its original, not under
 * the component of both.
 */
export function getInstances(graph: GraphCore, componentId: NodeId): SceneNode[] {
  return existingNodes(graph, graph.instanceIndex.get(componentId) ?? [])
}

/**
 * Call when a component is deleted. Nested instances that the user swapped in its instances keep
 * what it had edited in them.
 */
export function keepEditsOfDeletedComponent(graph: GraphCore, componentId: NodeId): void {
  // The deleted originals must be gone by now. While they exist, their edits count as outer edits,
  // which `recordOwnEdits` leaves out.
  for (const { overrides } of getInstances(graph, componentId)) {
    const swappedIds = nodeIdsOfField(overrides, 'sourceComponentId')
    for (const swapped of existingNodes(graph, swappedIds)) recordOwnEdits(graph, swapped)
  }
}

/** Makes the instance a FRAME that nothing updates any more; instances inside it live on. */
export function detachInstance(graph: GraphCore, id: NodeId): void {
  const instance = graph.getNode(id)
  if (instance?.type !== 'INSTANCE') return
  const owner = ownerOf(graph, instance)
  const formerOwner = followsComponent(graph, instance) ? instance : owner
  // A copy, because `setOverrides` below deletes keys from the same object in place.
  const formerOverrides = { ...formerOwner?.overrides }
  if (owner) {
    // Read before the owner's entries are removed, since after a swap one of them holds this id.
    const originalId = originalIdOf(graph, owner, instance)
    if (originalId && owner === formerOwner)
      releaseCopiesFromOutside(graph, owner, instance, originalId)
    const keys = Object.keys(owner.overrides).filter((key) =>
      isDescendant(graph, copyIdOfKey(key), id),
    )
    // The removal mark stops the next sync from putting a new copy beside the frame.
    setOverrides(graph, owner, {
      ...Object.fromEntries(keys.map((key) => [key, undefined])),
      ...(originalId && { [removalKeyOf(originalId)]: true }),
    })
  }
  // After the next two assignments this would find no entry and leave a stale id in the index.
  unindexInstance(graph, instance)
  instance.type = 'FRAME'
  instance.componentId = null
  instance.overrides = {}
  if (owner) releaseFromInstance(graph, instance, formerOverrides)
  else releaseContent(graph, instance, formerOverrides)
  keepEditsOfDetachedInstance(graph, id)
}

/** Like `keepEditsOfDeletedComponent`, for a component that detaches one of its nested instances. */
function keepEditsOfDetachedInstance(graph: GraphCore, id: NodeId): void {
  // Looks through all nodes, because the index knows a swapped instance by its present component
  // and not by its former original.
  for (const node of graph.nodes.values())
    if (isInstanceOfComponent(graph, node) && originalIdsOf(graph, node).includes(id))
      recordOwnEdits(graph, node)
}
