/*
 * Sets visibility, text and swapped components inside instances from assigned property values.
 * Assignments become a map from property id to value, which is carried down through everything
 * below the instance. For each child, references say which property drives which field, and a
 * fitting value becomes an override for applyOverride. Assignments on the instances themselves run
 * first and those inside symbol overrides second, so the second kind can overwrite the first.
 * Nodes for which applyOverride reports a change are gathered in one id set.
 */
import type { NodeId } from '../../../../document/records/node-id'
import type { NodeChanges, SceneNode } from '../../../../document/records/scene-node'
import { type GuidText, guidToString, guidValueToString, parseGuid } from '../../../kiwi/guid'
import type {
  ComponentPropAssignment,
  ComponentPropRef,
  ComponentPropValue,
} from '../../../kiwi/values'
import { nonEmpty } from '../../values/non-empty'
import { applyOverride, type InstanceOverride } from '../apply-override'
import { componentRootOf } from '../component-root'
import { type InstanceResolutionContext, importedInstances } from '../context'
import { resolveOverridePath } from '../override-path'
import { componentChain } from '../tree-walks'
import { countWork } from '../work-limit'
import { textLookOf } from './sync-from-sources'

/** Assigned values by property id. */
type PropertyValues = ReadonlyMap<GuidText, ComponentPropValue | undefined>

/** Applies the instances' property assignments and returns the ids of the changed nodes. */
export function applyComponentProperties(context: InstanceResolutionContext): Set<NodeId> {
  const changedIds = new Set<NodeId>()
  // Without a single reference in the import, the pass ends here, so matching by name is not tried
  // either.
  const hasReferences = [...context.changeMap.values()].some((c) => c.componentPropRefs?.length)
  if (!hasReferences) return changedIds

  const instances = importedInstances(context)
  for (const [id, { componentPropAssignments: assignments }] of instances) {
    if (!assignments?.length) continue
    applyAssignmentsToChildren(context, id, toPropertyValues(assignments), changedIds)
  }
  // Assignments in overrides come second. Clones inherit them, so the outermost assignment wins.
  for (const [id, change] of instances) {
    for (const { guidPath, componentPropAssignments } of change.symbolData?.symbolOverrides ?? []) {
      if (!componentPropAssignments?.length || !guidPath?.guids?.length) continue
      // Only this loop passes the defaults. In the loop above, an assignment without content maps
      // to undefined and changes nothing; here it falls back to the property's default.
      const values = toPropertyValues(componentPropAssignments, context.propDefaults)
      const targetId = resolveOverridePath(context, id, guidPath.guids)
      if (targetId) applyAssignmentsToChildren(context, targetId, values, changedIds)
    }
  }
  return changedIds
}

/**
 * Takes the direct value if it has content, else the variable's value, else the default. If a
 * property is assigned twice, the last entry decides, even when it has no content itself and so
 * replaces an earlier value. Entries without a property id are dropped.
 */
function toPropertyValues(
  assignments: readonly ComponentPropAssignment[],
  defaults?: PropertyValues,
): PropertyValues {
  const values = new Map<GuidText, ComponentPropValue | undefined>()
  for (const { defID, value, varValue } of assignments) {
    if (!defID) continue
    const id = guidToString(defID)
    const { symbolIdValue, boolValue, textValue, textDataValue } = varValue?.value ?? {}
    // A variable holds a component id as symbolIdValue, so it is moved to guidValue. Both
    // candidates then have one shape for hasContent and toOverride.
    const fromVariable = { guidValue: symbolIdValue?.guid, boolValue, textValue, textDataValue }
    values.set(id, [value, fromVariable].find(hasContent) ?? defaults?.get(id))
  }
  return values
}

/**
 * False and an empty string count as content, because ?? passes over only null and undefined. A
 * test for truthiness would lose the assignment that hides a layer or clears a text.
 */
function hasContent(value: ComponentPropValue | undefined): boolean {
  const { boolValue, textValue, textDataValue, guidValue } = value ?? {}
  return (boolValue ?? textValue ?? textDataValue ?? guidValue) !== undefined
}

function applyAssignmentsToChildren(
  context: InstanceResolutionContext,
  parentId: NodeId,
  values: PropertyValues,
  changedIds: Set<NodeId>,
): void {
  const sourceSiblings = context.graph.getChildren(
    context.graph.getNode(parentId)?.componentId ?? '',
  )
  for (const child of context.graph.getChildren(parentId)) {
    countWork(context, 'search')
    // A child that copies nothing gets no references, but the walk still goes on below it.
    const references = child.componentId
      ? findReferences(context, child, sourceSiblings, values)
      : []
    for (const { defID, componentPropNodeField } of references) {
      const value = values.get(guidValueToString(defID) ?? '')
      const override = value && toOverride(context, child, componentPropNodeField, value)
      if (override && applyOverride(context, override)) changedIds.add(child.id)
    }
    // Comes after the child's own overrides, so the walk goes through the children that it has
    // after a swap.
    applyAssignmentsToChildren(context, child.id, values, changedIds)
  }
}

/** Clones have no changes of their own, so their references come from the node that they copy. */
function findReferences(
  context: InstanceResolutionContext,
  child: SceneNode,
  sourceSiblings: readonly SceneNode[],
  values: PropertyValues,
): ComponentPropRef[] {
  // A swap cuts an instance off from the node that it copies, but leaves it that node's references.
  if (child.type === 'INSTANCE' && child.componentPropertyReferences.length > 0) {
    // The graph calls a swap INSTANCE_SWAP. It is renamed to the file's term, so that toOverride
    // has only one name to check.
    return child.componentPropertyReferences.map(({ propertyId, field }) => ({
      defID: parseGuid(propertyId),
      componentPropNodeField: field === 'INSTANCE_SWAP' ? 'OVERRIDDEN_SYMBOL_ID' : field,
    }))
  }
  // Matches a sibling that the child copies directly, or one that copies the same node as the
  // child does.
  const counterpart = sourceSiblings.find(
    ({ id, componentId }) => id === child.componentId || componentId === child.componentId,
  )
  // A counterpart's answer is final. If its chain has no references, the child gets none, and the
  // looser matches below are not tried.
  if (counterpart) return referencesAlongChain(context, counterpart.id) ?? []
  const namesake = sourceSiblings.find(
    ({ name, type }) => name === child.name && type === child.type,
  )
  return (
    (namesake && referencesAlongChain(context, namesake.id)) ??
    referencesAlongChain(context, child.componentId) ??
    referencesByName(context, child, values)
  )
}

/**
 * The first node along the chain with a non-empty list decides; lists from several nodes are not
 * merged. Returns undefined if there is none, which lets the caller try its next source.
 */
function referencesAlongChain(
  context: InstanceResolutionContext,
  startId: NodeId | null,
): ComponentPropRef[] | undefined {
  for (const { id, overrideKey } of componentChain(context.graph, startId)) {
    const key = overrideKey ?? ''
    // A node without a guid of its own is looked up by its override key, and failing that the key
    // itself serves as the guid.
    const guid = context.nodeIdToGuid.get(id) ?? context.overrideKeyToGuid.get(key) ?? key
    const references = nonEmpty(context.changeMap.get(guid)?.componentPropRefs)
    if (references) return references
  }
}

/** Treats each property with the node's name as a reference that controls its visibility. */
function referencesByName(
  { propNames }: InstanceResolutionContext,
  node: SceneNode,
  values: PropertyValues,
): ComponentPropRef[] {
  // Ignores case, spaces and punctuation: "Show Icon?" and "show-icon" both become "showicon" and
  // match.
  const normalize = (name = '') => name.toLowerCase().replace(/[^a-z0-9]/g, '')
  const name = normalize(node.name)
  // Names without Latin letters or digits would all match one another.
  if (!name) return []
  return [...values.keys()]
    .filter((id) => normalize(propNames.get(id)) === name)
    .map((id) => ({ defID: parseGuid(id), componentPropNodeField: 'VISIBLE' }))
}

/**
 * Returns undefined when the value does not fit the field, such as a text for VISIBLE, or when the
 * field is none of the three handled here. The caller then leaves the node alone.
 */
function toOverride(
  context: InstanceResolutionContext,
  node: SceneNode,
  field: ComponentPropRef['componentPropNodeField'],
  value: ComponentPropValue,
): InstanceOverride | undefined {
  const text = textOf(value)
  if (field === 'VISIBLE' && value.boolValue !== undefined) {
    return { targetId: node.id, props: { visible: value.boolValue } }
  }
  if (field === 'TEXT_DATA' && node.type === 'TEXT' && text !== undefined) {
    return { targetId: node.id, props: textProps(context, node, text) }
  }
  if (field !== 'OVERRIDDEN_SYMBOL_ID') return undefined
  // The component id can come as text or as a guid, and text is tried first. An id that belongs to
  // no known node gives no override.
  const componentId = context.guidToNodeId.get(text ?? guidValueToString(value.guidValue) ?? '')
  if (!componentId) return undefined
  return { targetId: node.id, swapComponentId: componentRootOf(context, componentId) }
}

function textOf({ textValue, textDataValue }: ComponentPropValue): string | undefined {
  if (typeof textValue === 'string') return textValue
  return textValue?.characters ?? textDataValue?.characters
}

function textProps(
  { graph }: InstanceResolutionContext,
  node: SceneNode,
  text: string,
): NodeChanges {
  const source = graph.getMainComponent(node.id)
  // If the assigned text equals that of the main component, the component's text look is taken
  // over with it. With any other text only the characters are set.
  return source?.type === 'TEXT' && source.text === text
    ? { text, ...textLookOf(source) }
    : { text }
}
