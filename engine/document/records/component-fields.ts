import type { NodeId } from './node-id'

export type ComponentPropertyType = 'VARIANT' | 'TEXT' | 'BOOLEAN' | 'INSTANCE_SWAP'

export interface ComponentPropertyDefinition {
  id: string
  name: string
  type: ComponentPropertyType
  defaultValue: string
  variantOptions?: string[]
  preferredValues?: string[]
}

export interface ComponentPropertyReference {
  propertyId: string
  field: 'TEXT' | 'VISIBLE' | 'INSTANCE_SWAP'
}

export interface SymbolLink {
  uri: string
  displayName?: string
  displayText?: string
}

export interface VariantPropSpec {
  propDefId: string
  value: string
}

/** Keyed by a field name for the instance itself, and by `overrideKeyOf` for a node inside it. */
export type InstanceOverrides = Record<string, unknown>

/** The node fields of components, instances and their publishing data. */
export interface ComponentFields {
  /** An instance's main component. A node copied into an instance names its original. */
  componentId: NodeId | null
  overrides: InstanceOverrides
  componentPropertyDefinitions: ComponentPropertyDefinition[]
  componentPropertyReferences: ComponentPropertyReference[]
  /** The assigned values, by property id. */
  componentPropertyAssignments: Record<string, string>
  /** The variant's values, by property name. */
  componentPropertyValues: Record<string, string>
  componentKey: string | null
  sourceLibraryKey: string | null
  publishId: string | null
  overrideKey: string | null
  sharedSymbolVersion: string | null
  publishedVersion: string | null
  isPublishable: boolean
  isSymbolPublishable: boolean
  symbolDescription: string
  symbolLinks: SymbolLink[]
  variantPropSpecs: VariantPropSpec[]
}

/** The key in an instance's `overrides` for a field of a node inside it. */
export function overrideKeyOf(nodeId: NodeId, field: string): string {
  return `${nodeId}:${field}`
}

/** The id of the copy that a key is about; empty for the instance itself and for a removed original. */
export function copyIdOfKey(key: string): NodeId {
  // Node ids contain colons themselves; field names don't.
  return key.endsWith(':removed') ? '' : key.slice(0, Math.max(0, key.lastIndexOf(':')))
}

/** The ids of the nodes for which this field is overridden. */
export function nodeIdsOfField(overrides: Readonly<InstanceOverrides>, field: string): NodeId[] {
  const suffix = overrideKeyOf('', field)
  return Object.keys(overrides)
    .filter((key) => key.endsWith(suffix) && overrides[key])
    .map((key) => key.slice(0, -suffix.length))
}

export function copyPropertyDefinitions(
  definitions: readonly ComponentPropertyDefinition[],
): ComponentPropertyDefinition[] {
  return definitions.map((definition) => {
    const copy = { ...definition }
    if (definition.variantOptions) copy.variantOptions = [...definition.variantOptions]
    if (definition.preferredValues) copy.preferredValues = [...definition.preferredValues]
    return copy
  })
}

/** Reads a name such as "Size=Large, State=Hover". Parts without "=" are ignored. */
export function parseVariantName(name: string): Record<string, string> {
  return Object.fromEntries(
    name.split(',').flatMap((part) => {
      const separator = part.indexOf('=')
      if (separator < 0) return []
      return [[part.slice(0, separator).trim(), part.slice(separator + 1).trim()]]
    }),
  )
}

export function buildVariantName(values: Readonly<Record<string, string>>): string {
  return Object.entries(values)
    .map(([name, value]) => `${name}=${value}`)
    .join(', ')
}

/** The overrides of a copied instance: keys that name an original now name its copy. */
export function remapOverrideKeys(
  overrides: InstanceOverrides,
  copyIds: ReadonlyMap<NodeId, NodeId>,
): InstanceOverrides {
  return Object.fromEntries(
    Object.entries(overrides).map(([key, value]) => {
      const id = copyIdOfKey(key)
      const copyId = copyIds.get(id)
      return [copyId ? copyId + key.slice(id.length) : key, value]
    }),
  )
}
