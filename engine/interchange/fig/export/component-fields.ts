/*
 * Converts a node's component data to the format's fields: its keys, versions and publishing
 * flags, and its property definitions, references, assignments and variant values. Property
 * entries are written only if their id parses as a GUID, and a list is left out when the node
 * still has that field in raw form. Definitions and assignments share one value conversion, which
 * picks the representation by property type.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type {
  ComponentPropertyDefinition,
  ComponentPropertyType,
} from '../../../document/records/component-fields'
import { copyEntries, definedEntries } from '../../../document/records/plain-data'
import { liveRawNodeFields } from '../../../document/records/raw-fields'
import type { SceneNode } from '../../../document/records/scene-node'
import { type GUID, parseStrictGuid } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import type { ComponentPropDef, ComponentPropValue } from '../../kiwi/values'
import { nonEmpty } from '../values/non-empty'
import type { FigExportContext } from './export-context'

/**
 * Maps the field name of a property reference to the format's name, so a reference with
 * INSTANCE_SWAP is written with OVERRIDDEN_SYMBOL_ID.
 */
const NODE_FIELDS = { TEXT: 'TEXT_DATA', INSTANCE_SWAP: 'OVERRIDDEN_SYMBOL_ID', VISIBLE: 'VISIBLE' }

export function serializeComponentFields(context: FigExportContext, node: SceneNode): NodeChange {
  // Empty strings, zeros and false become undefined and are dropped. The publishing flags are the
  // exception: a component set writes isPublishable as an explicit false, and a component does so
  // for isSymbolPublishable.
  return definedEntries({
    componentKey: node.componentKey || undefined,
    sourceLibraryKey: node.sourceLibraryKey || undefined,
    publishID: parseStrictGuid(node.publishId),
    overrideKey: parseStrictGuid(node.overrideKey),
    sharedSymbolVersion: node.sharedSymbolVersion || undefined,
    publishedVersion: node.publishedVersion || undefined,
    isPublishable: node.isPublishable || (node.type === 'COMPONENT_SET' ? false : undefined),
    isSymbolPublishable:
      node.isSymbolPublishable || (node.type === 'COMPONENT' ? false : undefined),
    symbolDescription: node.symbolDescription || undefined,
    symbolLinks: nonEmpty(copyEntries(node.symbolLinks)),
    ...serializeProperties(context, node),
  })
}

function serializeProperties(context: FigExportContext, node: SceneNode): NodeChange {
  const { graph, componentPropertyDefinitionsById } = context
  const raw = liveRawNodeFields(node)
  // A field present in the raw data wins over the list built here, even if that list has entries.
  const unlessRaw = <T>(field: keyof NodeChange, list: T[]) =>
    field in raw ? undefined : nonEmpty(list)

  const definitions = node.componentPropertyDefinitions.flatMap((definition) =>
    withGuid(definition.id, (id) => ({ id, ...definitionToKiwi(definition, graph) })),
  )
  const references = node.componentPropertyReferences.flatMap(({ propertyId, field }) =>
    withGuid(propertyId, (defID) => ({ defID, componentPropNodeField: NODE_FIELDS[field] })),
  )
  const assignments = Object.entries(node.componentPropertyAssignments).flatMap(([id, text]) => {
    // An assignment stores only text, so its type must come from the definition. The text 'true'
    // is a boolean for one property and plain characters for another. Without a known definition
    // the assignment is dropped.
    const type = componentPropertyDefinitionsById.get(id)?.type
    if (!type) return []
    return withGuid(id, (defID) => ({ defID, value: componentPropValueToKiwi(type, text, graph) }))
  })
  const variants = node.variantPropSpecs.flatMap(({ propDefId, value }) =>
    withGuid(propDefId, (guid) => ({ propDefId: guid, value })),
  )
  return {
    componentPropDefs: unlessRaw('componentPropDefs', definitions),
    componentPropRefs: unlessRaw('componentPropRefs', references),
    componentPropAssignments: unlessRaw('componentPropAssignments', assignments),
    variantPropSpecs: unlessRaw('variantPropSpecs', variants),
  }
}

/** Returns an empty list for a property that was made in the engine: its id is not a GUID. */
function withGuid<T>(id: string, convert: (guid: GUID) => T): T[] {
  const guid = parseStrictGuid(id)
  // A list of one or none lets the callers' flatMap drop entries without a GUID.
  return guid ? [convert(guid)] : []
}

function definitionToKiwi(
  { name, type, defaultValue, preferredValues, variantOptions }: ComponentPropertyDefinition,
  graph: SceneGraph,
): ComponentPropDef {
  // Only BOOLEAN has another name in the format; the other types are written unchanged.
  const definition: ComponentPropDef = {
    name,
    type: type === 'BOOLEAN' ? 'BOOL' : type,
    initialValue: componentPropValueToKiwi(type, defaultValue, graph),
  }
  // Preferred values depend on the type: component keys for a swap, option names for a variant.
  // With an empty or absent list the field is not set.
  if (type === 'INSTANCE_SWAP' && preferredValues?.length) {
    const instanceSwapValues = preferredValues.map((key) => ({ type: 'COMPONENT', key }))
    definition.preferredValues = { instanceSwapValues }
  } else if (type === 'VARIANT' && variantOptions?.length) {
    definition.preferredValues = { stringValues: [...variantOptions] }
  }
  return definition
}

export function componentPropValueToKiwi(
  type: ComponentPropertyType,
  text: string,
  graph: SceneGraph,
): ComponentPropValue {
  // Only the exact text 'true' counts as true; an empty string gives false.
  if (type === 'BOOLEAN') return { boolValue: text === 'true' }
  // For a swap the text is a node id. If that node exists and has a source id, the source id is
  // used, otherwise the text itself is parsed.
  const guidValue =
    type === 'INSTANCE_SWAP' && parseStrictGuid(graph.getNode(text)?.source.id ?? text)
  // Text and variant values end up as characters, and so does a swap whose id is not a GUID.
  return guidValue ? { guidValue } : { textValue: { characters: text } }
}
