/*
 * Translates the component data of a kiwi change into the engine's node fields: property
 * definitions, references, assignments, variant values and publishing data. GUIDs become text
 * throughout, so definitions, references and assignments can be matched by plain string ids.
 * Property values of every kind are reduced to text by one shared helper, which tells a missing
 * value from an empty one. Entries that lack the id they hang on are dropped rather than reported.
 */
import {
  type ComponentPropertyDefinition,
  type ComponentPropertyReference,
  type ComponentPropertyType,
  parseVariantName,
  type VariantPropSpec,
} from '../../../document/records/component-fields'
import { definedEntries } from '../../../document/records/plain-data'
import type { NodeChanges } from '../../../document/records/scene-node'
import { type GuidText, guidToString, guidValueToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import type { ComponentPropValue } from '../../kiwi/values'

/**
 * Types not listed here, and a missing type, become "VARIANT" in `importComponentPropDefs`.
 */
const COMPONENT_PROP_TYPE_MAP = new Map<string | undefined, ComponentPropertyType>([
  ['TEXT', 'TEXT'],
  ['BOOL', 'BOOLEAN'],
  ['BOOLEAN', 'BOOLEAN'],
  ['INSTANCE_SWAP', 'INSTANCE_SWAP'],
])

/** The engine's field for each name or number of a kiwi `ComponentPropNodeField`. */
const REFERENCED_FIELDS = new Map<string | number | undefined, ComponentPropertyReference['field']>(
  [
    ['VISIBLE', 'VISIBLE'],
    [0, 'VISIBLE'],
    ['TEXT_DATA', 'TEXT'],
    [1, 'TEXT'],
    ['OVERRIDDEN_SYMBOL_ID', 'INSTANCE_SWAP'],
    [2, 'INSTANCE_SWAP'],
  ],
)

export function importComponentFields(change: NodeChange): NodeChanges {
  return {
    componentId: importComponentId(change),
    componentPropertyDefinitions: importComponentPropDefs(change),
    componentPropertyReferences: importComponentPropRefs(change),
    componentPropertyAssignments: importPropAssignments(change),
    componentPropertyValues: importComponentPropertyValues(change),
    ...importPublishingFields(change),
  }
}

/** The component's GUID text; `remapInstanceComponentIds` replaces it with a node id. */
export function importComponentId(change: NodeChange): string {
  return guidValueToString(change.symbolData?.symbolID) ?? ''
}

/**
 * A definition needs both an id and a non-empty name. One without a stored initial value gets ''
 * as its default.
 */
export function importComponentPropDefs(change: NodeChange): ComponentPropertyDefinition[] {
  return (change.componentPropDefs ?? []).flatMap((source) => {
    if (!source.id || !source.name) return []
    const definition: ComponentPropertyDefinition = {
      id: guidToString(source.id),
      name: source.name,
      type: COMPONENT_PROP_TYPE_MAP.get(source.type) ?? 'VARIANT',
      defaultValue: propValueToText(source.initialValue),
    }
    const { stringValues, instanceSwapValues } = source.preferredValues ?? {}
    // Preferred values are kept only where they suit the type: strings as the options of a
    // variant, component keys for an instance swap.
    if (definition.type === 'VARIANT' && stringValues) definition.variantOptions = [...stringValues]
    if (definition.type === 'INSTANCE_SWAP' && instanceSwapValues) {
      // `flatMap` with an empty array leaves out the entries that have no key.
      definition.preferredValues = instanceSwapValues.flatMap(({ key }) => key ?? [])
    }
    return [definition]
  })
}

export function importComponentPropRefs(change: NodeChange): ComponentPropertyReference[] {
  return (change.componentPropRefs ?? []).flatMap(
    ({ defID, isDeleted, componentPropNodeField }) => {
      // An unlisted node field yields undefined, and the reference is then dropped like a deleted
      // one.
      const field = REFERENCED_FIELDS.get(componentPropNodeField)
      return defID && !isDeleted && field ? [{ propertyId: guidToString(defID), field }] : []
    },
  )
}

/**
 * Flattens "nothing stored" to ''. Callers that must tell the two apart use `storedText` directly.
 */
export function propValueToText(value: ComponentPropValue | undefined): string {
  return storedText(value) ?? ''
}

/**
 * The assigned values. An assignment may store none, such as that of a variable or of an outer
 * property: it assigns the property's default, if there is one, or else nothing.
 */
export function importPropAssignments(
  change: NodeChange,
  defaults?: ReadonlyMap<GuidText, string>,
): Record<GuidText, string> {
  // For a repeated id the later value wins, but a later assignment that yields no text leaves the
  // earlier one in place.
  const values: Record<GuidText, string> = {}
  for (const { defID, value, varValue } of change.componentPropAssignments ?? []) {
    if (!defID) continue
    const id = guidToString(defID)
    // A variable stores a component under `symbolIdValue`, which `storedText` does not know. It is
    // taken out here and passed on below as `guidValue`.
    const { symbolIdValue, ...variable } = varValue?.value ?? {}
    // The direct value comes first, then the variable's, then the default. `??` passes over only
    // null and undefined, so an assigned '' or "false" is not replaced by the default.
    const text =
      storedText(value) ??
      storedText({ ...variable, guidValue: symbolIdValue?.guid }) ??
      defaults?.get(id)
    if (text !== undefined) values[id] = text
  }
  return values
}

function storedText({
  boolValue,
  textValue,
  textDataValue,
  guidValue,
}: ComponentPropValue = {}): string | undefined {
  // Compared with undefined because false is a real value: it becomes the text "false".
  if (boolValue !== undefined) return String(boolValue)
  // `textValue` may be a plain string or an object with `characters`; `textDataValue` is consulted
  // only when `textValue` is absent.
  const text = typeof textValue === 'string' ? textValue : (textValue ?? textDataValue)?.characters
  return text ?? guidValueToString(guidValue) ?? undefined
}

/**
 * A spec without a value keeps its place with '', while one without a property id is dropped.
 */
export function importVariantPropSpecs({ variantPropSpecs = [] }: NodeChange): VariantPropSpec[] {
  return variantPropSpecs.flatMap(({ propDefId, value = '' }) =>
    propDefId ? [{ propDefId: guidToString(propDefId), value }] : [],
  )
}

export function importComponentPropertyValues(change: NodeChange): Record<string, string> {
  const variants = importVariantPropSpecs(change)
  const definitions = importComponentPropDefs(change)
  // Specs hold only property ids, so definitions on the same change are needed to name them. If
  // either list is empty, the values are read from the change's name instead.
  if (variants.length > 0 && definitions.length > 0) return nameVariantValues(variants, definitions)
  return parseVariantName(change.name ?? '')
}

/** The values by property name, or by property id where no definition names it. */
export function nameVariantValues(
  variants: readonly VariantPropSpec[],
  definitions: readonly ComponentPropertyDefinition[],
): Record<string, string> {
  // With a definition of id "7:1" named "Size", a spec of "7:1" and "L" gives `{ Size: 'L' }`;
  // without that definition it gives `{ '7:1': 'L' }`. If two definitions share a name, the later
  // spec's value remains.
  const names = new Map(definitions.map(({ id, name }) => [id, name]))
  return Object.fromEntries(
    variants.map(({ propDefId, value }) => [names.get(propDefId) ?? propDefId, value]),
  )
}

/**
 * Absent values are written out as null, false, '' or an empty list, so the result has the same
 * keys for every change. A link needs a `uri`, though an empty one is accepted.
 */
export function importPublishingFields(change: NodeChange): NodeChanges {
  return {
    componentKey: change.componentKey ?? null,
    sourceLibraryKey: change.sourceLibraryKey ?? null,
    sharedSymbolVersion: change.sharedSymbolVersion ?? null,
    publishedVersion: change.publishedVersion ?? null,
    publishId: guidValueToString(change.publishID),
    overrideKey: guidValueToString(change.overrideKey),
    isPublishable: change.isPublishable ?? false,
    isSymbolPublishable: change.isSymbolPublishable ?? false,
    symbolDescription: change.symbolDescription ?? '',
    symbolLinks: (change.symbolLinks ?? []).flatMap(({ uri, displayName, displayText }) =>
      uri === undefined ? [] : [{ uri, ...definedEntries({ displayName, displayText }) }],
    ),
    variantPropSpecs: importVariantPropSpecs(change),
  }
}
