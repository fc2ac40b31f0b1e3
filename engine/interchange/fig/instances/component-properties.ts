import { isEmpty } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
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
