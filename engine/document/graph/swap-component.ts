import { copyIdOfKey, type InstanceOverrides, overrideKeyOf } from '../records/component-fields'
import type { NodeId } from '../records/node-id'
import type { SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'
import { followsComponent, mainComponentOf, originalIdOf, ownerOf } from './instance-links'
import { replaceOverrides, setOverrides } from './own-edits'
import { releaseCopiesFromOutside } from './release-copies'
import { deriveContent } from './sync-instances'
import { INSTANCE_SYNCED_FIELDS } from './synced-fields'
import { isDescendant } from './traversal'

/**
 * Makes the instance follow another component. What the user changed in it stays, as far as the new
 * component has layers of the same names.
 */
export function swapInstanceComponent(
  graph: GraphCore,
  instanceId: NodeId,
  componentId: NodeId,
): void {
  const instance = graph.getNode(instanceId)
  const component = graph.getNode(componentId)
  if (instance?.type !== 'INSTANCE' || component?.type !== 'COMPONENT') return
  if (isDescendant(graph, instanceId, componentId)) return

  const owner = ownerOf(graph, instance)
  const originalId = owner && originalIdOf(graph, owner, instance)
  if (originalId && !followsComponent(graph, instance))
    releaseCopiesFromOutside(graph, owner, instance, originalId)
  const overrides = collectOverrides(graph, instance)
  if (originalId)
    setOverrides(graph, owner, {
      [overrideKeyOf(instanceId, 'componentId')]: componentId,
      [overrideKeyOf(instanceId, 'sourceComponentId')]: originalId,
    })
  const previous = mainComponentOf(graph, instance)
  const isNamedAfterComponent = !previous || previous.name === instance.name
  graph.updateNode(instanceId, {
    componentId,
    ...(isNamedAfterComponent && { name: component.name }),
  })
  replaceOverrides(graph, instance, overrides)
  const changed = deriveContent({ graph, component, instance, changed: new Map() })
  // These events make the editor refit texts that kept the user's words.
  for (const [id, values] of changed)
    if (graph.getNode(id)) graph.emitter.emit('node:updated', id, values)
}

/** The edits in the instance, which its owner records until the instance has its own component. */
function collectOverrides(graph: GraphCore, instance: SceneNode): InstanceOverrides {
  const owner = ownerOf(graph, instance)
  if (followsComponent(graph, instance) || !owner) return instance.overrides
  const content = Object.entries(owner.overrides).filter(([key]) => {
    const id = copyIdOfKey(key)
    return id !== instance.id && isDescendant(graph, id, instance.id)
  })
  const ownFields = INSTANCE_SYNCED_FIELDS.filter((field) =>
    Object.hasOwn(owner.overrides, overrideKeyOf(instance.id, field)),
  )
  return {
    ...Object.fromEntries(content),
    ...Object.fromEntries(ownFields.map((field) => [field, true])),
  }
}
