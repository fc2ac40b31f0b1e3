/*
 * Reads and changes the component properties of an instance. Definitions come from the main
 * component and its set, while values come from two places: a variant's value belongs to the main
 * component, and the others are assigned on the instance. Setting a variant property therefore
 * means swapping the component, after which the instance's own assignments are applied to the new
 * content. Edits go through `editInstanceWithUndo`, which makes each one a single undo step. Ids
 * that don't name an instance are tolerated.
 */
import { parentOf } from '../../../document/geometry/node-transform'
import { mainComponentOf } from '../../../document/graph/instance-links'
import { ownAssignments } from '../../../document/graph/own-edits'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { ComponentPropertyDefinition } from '../../../document/records/component-fields'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { editInstanceWithUndo } from './instance-edit'
import { applyInstanceProperty, findComponentByIdOrKey } from './property-references'
import { findVariantByValues, variantValueOf } from './variants'

function findInstance(graph: SceneGraph, id: NodeId): SceneNode | undefined {
  const node = graph.getNode(id)
  return node?.type === 'INSTANCE' ? node : undefined
}

function instancePropertyDefinitions(
  graph: SceneGraph,
  instance: SceneNode,
): ComponentPropertyDefinition[] {
  const component = mainComponentOf(graph, instance)
  if (!component) return []
  const parent = parentOf(component, graph)
  // Only a component set adds definitions; a component directly on a page or in a frame stands
  // alone.
  const owners = parent?.type === 'COMPONENT_SET' ? [parent, component] : [component]
  // When both owners define the same id, the first one wins, and that is the set's.
  return owners
    .flatMap((owner) => owner.componentPropertyDefinitions)
    .filter(({ id }, index, all) => all.findIndex((other) => other.id === id) === index)
}

/** The definitions of the main component's set, then those of the main component. */
export function getInstanceComponentPropertyDefinitions(
  { graph }: EditorCommandContext,
  instanceId: NodeId,
): ComponentPropertyDefinition[] {
  const instance = findInstance(graph, instanceId)
  return instance ? instancePropertyDefinitions(graph, instance) : []
}

export function getInstanceComponentPropertyValue(
  { graph }: EditorCommandContext,
  instanceId: NodeId,
  { id, name, type, defaultValue }: ComponentPropertyDefinition,
): string {
  const instance = findInstance(graph, instanceId)
  if (!instance) return defaultValue
  // The instance stores no value for a variant property. It follows from the component in use,
  // where it is filed under the property's name instead of its id.
  if (type === 'VARIANT') {
    const component = mainComponentOf(graph, instance)
    return (component && variantValueOf(component, name)) ?? defaultValue
  }
  const value = instance.componentPropertyAssignments[id] ?? defaultValue
  // A swap value may be a component's id or its key. If no component is found, the stored text is
  // returned as it is.
  return type === 'INSTANCE_SWAP' ? (findComponentByIdOrKey(graph, value) ?? value) : value
}

export function setInstanceComponentProperty(
  context: EditorCommandContext,
  instanceId: NodeId,
  propertyId: string,
  value: string,
): void {
  const { graph } = context
  const instance = findInstance(graph, instanceId)
  const definition =
    instance && instancePropertyDefinitions(graph, instance).find(({ id }) => id === propertyId)
  if (!definition) return
  // Goes by name from here on, because variants store their values by name.
  if (definition.type === 'VARIANT') {
    switchInstanceVariant(context, instanceId, definition.name, value)
    return
  }
  editInstanceWithUndo(context, `Change ${definition.name}`, instanceId, () =>
    applyInstanceProperty(graph, instance, propertyId, value),
  )
}

/** Swaps to the variant that differs from the current one in this value, if there is one. */
export function switchInstanceVariant(
  context: EditorCommandContext,
  instanceId: NodeId,
  name: string,
  value: string,
): void {
  const { graph } = context
  const instance = findInstance(graph, instanceId)
  const current = instance && mainComponentOf(graph, instance)
  if (!instance || !current?.parentId) return
  // All other values stay as they are: from { Size: 'Small', State: 'Hover' }, choosing Large
  // looks for { Size: 'Large', State: 'Hover' }.
  const wanted = { ...current.componentPropertyValues, [name]: value }
  const target = findVariantByValues(context, current.parentId, wanted)
  // An instance can't switch to a component that it lies in, as it would then contain itself.
  if (!target || target === current || graph.isDescendant(instanceId, target.id)) return
  editInstanceWithUndo(context, 'Switch variant', instanceId, () => {
    // The swap must come first: the properties are applied to the new content, following the new
    // component's definitions. Both belong to the same edit, so one undo reverts them together.
    graph.swapInstanceComponent(instanceId, target.id)
    reapplyInstanceComponentProperties(graph, instance)
  })
}

function reapplyInstanceComponentProperties(graph: SceneGraph, instance: SceneNode): void {
  // The assignments made on this instance itself, as opposed to those that come from an outer
  // component.
  const ownIds = ownAssignments(graph, instance)
  for (const { id, type } of instancePropertyDefinitions(graph, instance)) {
    const value = instance.componentPropertyAssignments[id]
    // The swap applied the texts and visibilities that an outer component assigns.
    const isApplied = type === 'VARIANT' || (type !== 'INSTANCE_SWAP' && !ownIds.includes(id))
    // Without an assignment the new component's default stays in place.
    if (value !== undefined && !isApplied) applyInstanceProperty(graph, instance, id, value)
  }
}
