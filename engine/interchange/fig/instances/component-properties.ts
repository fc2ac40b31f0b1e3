import type { SceneGraph } from '../../../document/graph/scene-graph'
import { existingNodes } from '../../../document/graph/traversal'
import type { ComponentPropertyReference } from '../../../document/records/component-fields'
import { isEmpty } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import type { GuidText } from '../../kiwi/guid'

/** Assigned values by property id, as in a node's `componentPropertyAssignments`. */
export type PropertyValues = Readonly<Record<GuidText, string>>

/** What the values of an instance's properties change on a node inside it. */
export function assignedProperties(
  graph: SceneGraph,
  node: SceneNode,
  component: SceneNode,
  values: PropertyValues = {},
): { changes: NodeChanges; swapGuid?: GuidText } {
  const changes: NodeChanges = {}
  let swapGuid: GuidText | undefined
  if (isEmpty(values)) return { changes }
  const references = node.componentPropertyReferences.length
    ? node.componentPropertyReferences
    : referencesByName(graph, node, component)
  for (const { propertyId, field } of references) {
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

/** Treats each switch with the node's name as a reference that controls its visibility. */
function referencesByName(
  graph: SceneGraph,
  node: SceneNode,
  component: SceneNode,
): ComponentPropertyReference[] {
  const normalize = (name: string) => name.toLowerCase().replace(/[^a-z0-9]/g, '')
  const name = normalize(node.name)
  // Names without Latin letters or digits would all match one another.
  if (!name) return []
  return [component, ...existingNodes(graph, [component.parentId ?? ''])]
    .flatMap((owner) => owner.componentPropertyDefinitions)
    .filter((definition) => definition.type === 'BOOLEAN' && normalize(definition.name) === name)
    .map(({ id }) => ({ propertyId: id, field: 'VISIBLE' }))
}
