/*
 * Edits the property definitions of a component set. Definitions have a stable id, but variants
 * store their values under the property's name, so removing or renaming one must also rewrite the
 * variants. `changeDefinitions` applies both parts together as one undo step. The public commands
 * do nothing when the set or the property doesn't exist.
 */
import type {
  ComponentPropertyDefinition,
  ComponentPropertyType,
} from '../../../document/records/component-fields'
import type { NodeId } from '../../../document/records/node-id'
import { keysOf, omitKeys } from '../../../document/records/plain-data'
import { randomHexId } from '../../../document/records/random-id'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { captureFields, changesEntry } from '../history/changes-entry'

const PROPERTY_ID_BYTES = 8

type VariantValues = SceneNode['componentPropertyValues']

/**
 * Random instead of derived from the name, so that a rename leaves the id valid.
 */
export function newPropertyId(): string {
  return `prop:${randomHexId(PROPERTY_ID_BYTES)}`
}

/** Replaces a set's definitions and changes its variants to match, as one undo step. */
export function changeDefinitions(
  context: EditorCommandContext,
  label: string,
  setId: NodeId,
  componentPropertyDefinitions: ComponentPropertyDefinition[],
  variantChanges: readonly [NodeId, NodeChanges][] = [],
): void {
  // Keyed by node, with the set and its variants side by side, so that one history entry covers
  // them all.
  const after = new Map<NodeId, NodeChanges>([
    [setId, { componentPropertyDefinitions }],
    ...variantChanges,
  ])
  // Must be read before the entry is executed. It captures just the fields that are about to
  // change, so undo leaves a node's other fields alone.
  const before = new Map(
    [...after].flatMap(([id, changes]) => [...captureFields(context.graph, [id], keysOf(changes))]),
  )
  context.undo.execute(changesEntry(context, label, before, after, []))
}

/** Empty unless the id names a component set. */
export function getComponentSetPropertyDefs(
  { graph }: EditorCommandContext,
  setId: NodeId,
): ComponentPropertyDefinition[] {
  const set = graph.getNode(setId)
  return set?.type === 'COMPONENT_SET' ? set.componentPropertyDefinitions : []
}

/** Returns the new property's id. */
export function addPropertyDefinition(
  context: EditorCommandContext,
  setId: NodeId,
  name: string,
  type: ComponentPropertyType = 'VARIANT',
  defaultValue = '',
): string | undefined {
  const set = context.graph.getNode(setId)
  if (set?.type !== 'COMPONENT_SET') return undefined
  const definition: ComponentPropertyDefinition = { id: newPropertyId(), name, type, defaultValue }
  // The default is the only option at first. Existing variants get no value for the new property.
  if (type === 'VARIANT') definition.variantOptions = [defaultValue]
  changeDefinitions(context, 'Add property', setId, [
    ...set.componentPropertyDefinitions,
    definition,
  ])
  return definition.id
}

export function removePropertyDefinition(
  context: EditorCommandContext,
  setId: NodeId,
  propertyId: string,
): void {
  const definitions = getComponentSetPropertyDefs(context, setId)
  const name = definitions.find(({ id }) => id === propertyId)?.name
  // Compares with undefined because an empty name is possible and must still be removable.
  if (name === undefined) return
  changeDefinitions(
    context,
    'Remove property',
    setId,
    definitions.filter(({ id }) => id !== propertyId),
    mapVariantValues(context, setId, name, (values) => omitKeys(values, [name])),
  )
}

export function renamePropertyDefinition(
  context: EditorCommandContext,
  setId: NodeId,
  propertyId: string,
  name: string,
): void {
  const definitions = getComponentSetPropertyDefs(context, setId)
  const oldName = definitions.find(({ id }) => id === propertyId)?.name
  if (oldName === undefined) return
  // The definition keeps its id and its place in the list. In the variants, { Size: 'Small' }
  // becomes { Scale: 'Small' } when Size is renamed to Scale. Omitting the new name as well drops
  // a value already stored under it, so the renamed property's value takes its place.
  changeDefinitions(
    context,
    'Rename property',
    setId,
    definitions.map((it) => (it.id === propertyId ? { ...it, name } : it)),
    mapVariantValues(context, setId, oldName, (values) => ({
      ...omitKeys(values, [oldName, name]),
      [name]: values[oldName]!,
    })),
  )
}

/** The changes for those of the set's children that have a value for the property. */
function mapVariantValues(
  { graph }: EditorCommandContext,
  setId: NodeId,
  name: string,
  map: (values: VariantValues) => VariantValues,
): [NodeId, NodeChanges][] {
  // Checks own keys only: with `in`, a property called "constructor" would seem to have a value in
  // every variant. The filter also guarantees that `map` finds a value under the name.
  return graph
    .getChildren(setId)
    .filter((child) => Object.hasOwn(child.componentPropertyValues, name))
    .map((child) => [child.id, { componentPropertyValues: map(child.componentPropertyValues) }])
}
