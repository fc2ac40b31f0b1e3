import { mainComponentOf } from '../../../document/graph/instance-links'
import { copyInstanceSyncedFields } from '../../../document/graph/synced-fields'
import { definedEntries, omitKeys, pickKeys } from '../../../document/records/plain-data'
import type { NodeChanges, NodeLookup, SceneNode } from '../../../document/records/scene-node'
import type { GuidText } from '../../kiwi/guid'
import type { InstanceResolutionContext } from './context'

const SIZE_FIELDS = ['width', 'height'] as const

/** The component that a nested instance is given, unless it is a copy of that one anyway. */
export function swapTarget(
  { graph, guidToNodeId }: InstanceResolutionContext,
  instance: SceneNode,
  guid: GuidText | undefined,
): SceneNode | undefined {
  const component = graph.getNode(guidToNodeId.get(guid ?? '') ?? '')
  const isOther = component?.type === 'COMPONENT' && component !== mainComponentOf(graph, instance)
  return instance.type === 'INSTANCE' && isOther ? component : undefined
}

/** What a nested instance takes from the component that replaces its own. It keeps its size. */
export function swapUpdates(
  graph: NodeLookup,
  instance: SceneNode,
  component: SceneNode,
): NodeChanges {
  const sizeBindings = definedEntries(pickKeys(instance.boundVariables, SIZE_FIELDS))
  const previous = mainComponentOf(graph, instance)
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
