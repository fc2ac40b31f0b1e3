import { copyInstanceSyncedFields } from '../../../document/graph/synced-fields'
import { definedEntries, omitKeys, pickKeys } from '../../../document/records/plain-data'
import type { NodeChanges, NodeLookup, SceneNode } from '../../../document/records/scene-node'
import type { GuidText } from '../../kiwi/guid'
import { resolveMainComponent } from '../values/main-component'
import type { InstanceResolutionContext } from './context'

const SIZE_FIELDS = ['width', 'height'] as const

/** The component that a nested instance is given, unless it is a copy of that one anyway. */
export function swapTarget(
  { graph, guidToNodeId }: InstanceResolutionContext,
  instance: SceneNode,
  guid: GuidText | undefined,
): SceneNode | undefined {
  const id = instance.type === 'INSTANCE' && guidToNodeId.get(guid ?? '')
  const component = id ? graph.getNode(resolveMainComponent(graph, id)) : undefined
  return component?.id === resolveMainComponent(graph, instance.id) ? undefined : component
}

/** What a nested instance takes from the component that replaces its own. It keeps its size. */
export function swapUpdates(
  graph: NodeLookup,
  instance: SceneNode,
  component: SceneNode,
): NodeChanges {
  const sizeBindings = definedEntries(pickKeys(instance.boundVariables, SIZE_FIELDS))
  const previous = graph.getNode(resolveMainComponent(graph, instance.id))
  const defaultNames = previous && [previous.name, displayName(graph, previous)]
  return {
    ...omitKeys(copyInstanceSyncedFields(component), SIZE_FIELDS),
    boundVariables: { ...component.boundVariables, ...sizeBindings },
    componentId: component.id,
    // A name that the user gave stays.
    ...(defaultNames?.includes(instance.name) && { name: displayName(graph, component) }),
  }
}

/** The component's name, or for a variant the name of its component set. */
function displayName(graph: NodeLookup, component: SceneNode): string {
  const parent = graph.getNode(component.parentId ?? '')
  return parent?.type === 'COMPONENT_SET' ? parent.name : component.name
}
