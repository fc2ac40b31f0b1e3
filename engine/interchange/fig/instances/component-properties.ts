import { existingNodes } from '../../../document/graph/traversal'
import { isEmpty } from '../../../document/records/plain-data'
import type { NodeChanges, NodeLookup, SceneNode } from '../../../document/records/scene-node'
import type { GuidText } from '../../kiwi/guid'

/** Assigned values by property id, as in a node's `componentPropertyAssignments`. */
export type PropertyValues = Readonly<Record<GuidText, string>>

/** What the values of an instance's properties change on a node inside it. */
export function assignedProperties(
  node: SceneNode,
  values: PropertyValues = {},
): { changes: NodeChanges; swapGuid?: GuidText } {
  const changes: NodeChanges = {}
  let swapGuid: GuidText | undefined
  if (isEmpty(values)) return { changes }
  for (const { propertyId, field } of node.componentPropertyReferences) {
    const value = values[propertyId]
    if (value === undefined) continue
    if (field === 'TEXT' && node.type === 'TEXT' && value !== node.text) {
      changes.text = value
      // The original's runs don't fit another text.
      changes.styleRuns = []
    }
    if (field === 'VISIBLE' && value) changes.visible = value === 'true'
    if (field === 'INSTANCE_SWAP') swapGuid = value
  }
  return { changes, swapGuid }
}

/**
 * What a switch changes on a swapped instance that refers to no property: the component's switch of
 * the same name shows or hides it.
 */
export function switchedByName(
  graph: NodeLookup,
  component: SceneNode,
  instanceName: string,
  values: PropertyValues = {},
): NodeChanges {
  const normalize = (text: string) => text.toLowerCase().replace(/[^a-z0-9]/g, '')
  const name = normalize(instanceName)
  // Names without Latin letters or digits would all match one another.
  if (!name || isEmpty(values)) return {}
  // The component set holds the definitions of its variants.
  const definition = [component, ...existingNodes(graph, [component.parentId ?? ''])]
    .flatMap(({ componentPropertyDefinitions }) => componentPropertyDefinitions)
    .find((it) => it.type === 'BOOLEAN' && values[it.id] && normalize(it.name) === name)
  return definition ? { visible: values[definition.id] === 'true' } : {}
}
