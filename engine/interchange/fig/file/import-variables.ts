/*
 * Imports variable collections, then the variables with a value for each mode, then the bindings
 * of nodes to variables. The three exported import functions must run in that order, and the
 * bindings also need the nodes to exist already. File ids serve directly as the ids of
 * collections, modes and variables, so references between them need no translation table.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { opaqueBlack } from '../../../document/records/color'
import { definedEntries, pickKeys } from '../../../document/records/plain-data'
import type { VariableMode, VariableType, VariableValue } from '../../../document/records/variable'
import { type GuidText, guidToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import type { VariableDataValuesEntry } from '../../kiwi/values'
import type { FigImport } from '../import/create-nodes'
import { type AssetKeyMap, resolveVariableRef } from '../values/asset-keys'
import { oneOf } from '../values/enums'
import { importColor } from '../values/paint-color'
import { importVariableConsumption } from '../values/variable-fields'

export function importFigVariableCollections({ graph, changeMap }: FigImport): void {
  for (const [guid, change] of changeMap) {
    if (change.type !== 'VARIABLE_SET') continue
    // A mode without an id is dropped, since no value could refer to it.
    const modes = (change.variableSetModes ?? []).flatMap(({ id, name = '' }) =>
      id ? [{ modeId: guidToString(id), name }] : [],
    )
    addCollection(graph, guid, change.name, modes)
  }
}

function addCollection(
  graph: SceneGraph,
  id: string,
  name = 'Variables',
  given: VariableMode[] = [],
) {
  // A collection always has at least one mode, so the first can serve as the default.
  const modes = given.length > 0 ? given : [{ modeId: 'default', name: 'Default' }]
  const collection = { id, name, modes, defaultModeId: modes[0]!.modeId, variableIds: [] }
  graph.addCollection(collection)
  return collection
}

export function importFigVariables(run: FigImport, assetKeyMap: AssetKeyMap): void {
  const { graph, changeMap } = run
  for (const [guid, change] of changeMap) {
    if (change.type !== 'VARIABLE') continue
    const collectionId = collectionIdOf(run, guid, change, assetKeyMap) ?? ''
    // A variable may name a set that is not in the file. A collection with one default mode is
    // then added under that id, and later variables of the same set find it.
    const collection =
      graph.variableCollections.get(collectionId) ??
      addCollection(graph, collectionId, changeMap.get(collectionId)?.name)
    // FLOAT is also the type when the file gives none or one that is not listed.
    const type = oneOf(change.variableResolvedType, ['COLOR', 'BOOLEAN', 'STRING']) ?? 'FLOAT'
    const values = (change.variableDataValues?.entries ?? []).flatMap((entry) => {
      const value = figVariableValue(entry, assetKeyMap)
      // Compares with undefined, so that false, 0 and an empty text count as values.
      return entry.modeID && value !== undefined
        ? [[guidToString(entry.modeID), value] as const]
        : []
    })
    // Gives every variable at least one value: a BOOLEAN without usable entries gets false in the
    // collection's default mode.
    if (values.length === 0) values.push([collection.defaultModeId, defaultValueOf(type)])
    graph.addVariable({
      id: guid,
      name: change.name ?? 'Variable',
      type,
      collectionId,
      valuesByMode: Object.fromEntries(values),
      description: '',
      hiddenFromPublishing: false,
      ...definedEntries(pickKeys(change, ['key', 'version'])),
    })
  }
}

/**
 * A set reference with neither a guid nor an asset reference counts as absent, and the parent is
 * used instead.
 */
function collectionIdOf(
  { parentMap }: FigImport,
  guid: GuidText,
  { variableSetID: set }: NodeChange,
  assetKeyMap: AssetKeyMap,
): GuidText | undefined {
  return set?.guid || set?.assetRef ? resolveVariableRef(set, assetKeyMap) : parentMap.get(guid)
}

function defaultValueOf(type: VariableType): VariableValue {
  // Black is copied so that variables do not share one color object.
  return { COLOR: { ...opaqueBlack }, BOOLEAN: false, STRING: '', FLOAT: 0 }[type]
}

/**
 * Undefined means that the entry has no value or that its alias cannot be resolved;
 * `importFigVariables` leaves such a mode out.
 */
export function figVariableValue(
  { variableData }: VariableDataValuesEntry,
  assetKeyMap: AssetKeyMap,
): VariableValue | undefined {
  const value = variableData?.value
  if (!value) return undefined
  // The type of the data itself goes first, because an entry that points to another variable is
  // marked ALIAS there.
  const kind = variableData.dataType ?? variableData.resolvedDataType
  if (kind === 'COLOR' && value.colorValue) return importColor(value.colorValue)
  if (kind === 'BOOLEAN') return value.boolValue ?? false
  if (kind === 'STRING') return value.textValue ?? ''
  // A FLOAT entry ends here with its number, or 0 when it is unset.
  if (kind !== 'ALIAS' || !value.alias) return value.floatValue ?? 0
  const aliasId = resolveVariableRef(value.alias, assetKeyMap)
  return aliasId ? { aliasId } : undefined
}

/** Throws when a binding names a missing variable or one of the wrong type. */
export function bindFigVariables({ graph, changeMap, guidToNodeId }: FigImport): void {
  for (const [guid, { variableConsumptionMap }] of changeMap) {
    const nodeId = guidToNodeId.get(guid)
    // Changes that did not become nodes have nothing to bind.
    if (!nodeId) continue
    for (const entry of variableConsumptionMap?.entries ?? []) {
      const binding = importVariableConsumption(entry)
      if (binding) graph.bindVariable(nodeId, binding.field, binding.variableId)
    }
  }
}
