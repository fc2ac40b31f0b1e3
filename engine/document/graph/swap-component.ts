import { type InstanceOverrides, overrideKeyOf } from '../records/component-fields'
import type { NodeId } from '../records/node-id'
import { valuesEqual } from '../records/plain-data'
import type { SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'
import { INSTANCE_FIELDS } from './inherited-fields'
import { followsComponent, mainComponentOf, originalIdOf, ownerOf } from './instance-links'
import { replaceOverrides, setOverrides } from './own-edits'
import { deriveContent } from './sync-instances'
import { copyFieldValues, INSTANCE_SYNCED_FIELDS } from './synced-fields'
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

  const overrides = overridesWhenAlone(graph, instance)
  const fields = INSTANCE_SYNCED_FIELDS.filter((field) => !(field in overrides))
  const changes = { componentId, ...copyFieldValues(component, fields) }
  if (!('name' in overrides)) changes.name = component.name

  const owner = ownerOf(graph, instance)
  const originalId = owner && originalIdOf(graph, owner, instance)
  if (originalId)
    setOverrides(graph, owner, {
      [overrideKeyOf(instanceId, 'componentId')]: componentId,
      [overrideKeyOf(instanceId, 'sourceComponentId')]: originalId,
    })
  graph.updateNode(instanceId, changes)
  replaceOverrides(graph, instance, overrides)
  const changed = deriveContent({ graph, component, instance, changed: new Map() })
  // The editor fits the texts that kept the user's words.
  for (const [id, values] of changed)
    if (id !== instanceId && graph.getNode(id)) graph.emitter.emit('node:updated', id, values)
}

/** The overrides that the instance needs once no other instance owns it. */
function overridesWhenAlone(graph: GraphCore, instance: SceneNode): InstanceOverrides {
  const previous = mainComponentOf(graph, instance)
  const isOwnName = previous !== undefined && previous.name !== instance.name
  const owner = ownerOf(graph, instance)
  if (followsComponent(graph, instance) || !owner)
    return { ...instance.overrides, ...(isOwnName && { name: true }) }
  const differing = INSTANCE_FIELDS.filter(
    (field) => previous && !valuesEqual(previous[field], instance[field]),
  )
  const content = Object.entries(owner.overrides).filter(([key]) => {
    const separator = key.lastIndexOf(':')
    const id = separator < 0 ? '' : key.slice(0, separator)
    return id !== instance.id && isDescendant(graph, id, instance.id)
  })
  return {
    ...Object.fromEntries(content),
    ...Object.fromEntries(differing.map((it) => [it, true])),
  }
}
