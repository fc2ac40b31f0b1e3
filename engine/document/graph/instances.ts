import { type CopyMode, copyNodeFields } from '../records/copy-node'
import type { NodeId } from '../records/node-id'
import { definedEntries } from '../records/plain-data'
import type { SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'
import { unindexInstance } from './instance-index'
import { copyFieldValues, copyInstanceSyncedFields, INSTANCE_SYNCED_FIELDS } from './synced-fields'
import { childrenOf, existingNodes, isDescendant } from './traversal'

// An instance inside its own component would copy itself without end, so that is always rejected.

/** Copies a subtree of a component; each copy's `componentId` names its original. */
export function copyIntoInstance(
  graph: GraphCore,
  original: SceneNode,
  parentId: NodeId,
  mode?: CopyMode,
): SceneNode {
  const copy = graph.createNode(
    original.type,
    parentId,
    copyNodeFields(original, original.id, mode),
  )
  copyChildrenInto(graph, original.id, copy.id, mode)
  return copy
}

function copyChildrenInto(
  graph: GraphCore,
  sourceId: NodeId,
  targetId: NodeId,
  mode?: CopyMode,
): void {
  for (const child of childrenOf(graph, sourceId)) copyIntoInstance(graph, child, targetId, mode)
}

export function createInstance(
  graph: GraphCore,
  componentId: NodeId,
  parentId: NodeId,
  overrides: Partial<SceneNode>,
): SceneNode | null {
  const component = graph.getNode(componentId)
  if (component?.type !== 'COMPONENT' || isDescendant(graph, parentId, componentId)) return null
  const instance = graph.createNode('INSTANCE', parentId, {
    ...copyInstanceSyncedFields(component),
    name: component.name,
    componentId,
    ...definedEntries(overrides),
  })
  copyChildrenInto(graph, componentId, instance.id)
  return instance
}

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

export function getMainComponent(graph: GraphCore, id: NodeId): SceneNode | undefined {
  const componentId = graph.getNode(id)?.componentId
  return componentId ? graph.getNode(componentId) : undefined
}

export function getInstances(graph: GraphCore, componentId: NodeId): SceneNode[] {
  return existingNodes(graph, graph.instanceIndex.get(componentId) ?? [])
}

export function swapInstanceComponent(
  graph: GraphCore,
  instanceId: NodeId,
  componentId: NodeId,
): void {
  const instance = graph.getNode(instanceId)
  const component = graph.getNode(componentId)
  if (instance?.type !== 'INSTANCE' || component?.type !== 'COMPONENT') return
  if (isDescendant(graph, instanceId, componentId)) return
  const fields = INSTANCE_SYNCED_FIELDS.filter((field) => !(field in instance.overrides))
  const changes = { componentId, ...copyFieldValues(component, fields) }
  const previous = getMainComponent(graph, instanceId)
  if (!previous || previous.name === instance.name) changes.name = component.name
  for (const childId of instance.childIds) graph.deleteNode(childId)
  graph.updateNode(instanceId, changes)
  copyChildrenInto(graph, componentId, instanceId)
}

export function detachInstance(graph: GraphCore, id: NodeId): void {
  const instance = graph.getNode(id)
  if (instance?.type !== 'INSTANCE') return
  unindexInstance(graph, instance)
  instance.type = 'FRAME'
  instance.componentId = null
  instance.overrides = {}
}
