/*
 * Creates, registers and removes variables and their collections. A variable is held in the
 * graph's map by id and listed by id in its collection, and the functions here keep the two in
 * step. Removing a variable also removes its bindings from the nodes, and removing a collection
 * does this for each variable it lists.
 */
import { opaqueBlack } from '../records/color'
import { nextNodeId } from '../records/node-id'
import type { Variable, VariableCollection, VariableType, VariableValue } from '../records/variable'
import type { GraphCore } from './graph-core'
import { removeBindingsTo } from './variable-bindings'

function defaultVariableValue(type: VariableType): VariableValue {
  // Spread into a new object because the constant is frozen.
  if (type === 'COLOR') return { ...opaqueBlack }
  if (type === 'FLOAT') return 0
  return type === 'BOOLEAN' ? false : ''
}

export function getVariablesForCollection(graph: GraphCore, collectionId: string): Variable[] {
  const ids = graph.variableCollections.get(collectionId)?.variableIds ?? []
  // Ids in the list that have no variable in the graph are skipped.
  return ids.flatMap((id) => graph.variables.get(id) ?? [])
}

export function addVariable(graph: GraphCore, variable: Variable): void {
  graph.variables.set(variable.id, variable)
  const listed = graph.variableCollections.get(variable.collectionId)?.variableIds
  // Adding a variable again under the same id replaces the record but keeps its place in the list.
  if (listed && !listed.includes(variable.id)) listed.push(variable.id)
}

export function createVariable(
  graph: GraphCore,
  name: string,
  type: VariableType,
  collectionId: string,
  value = defaultVariableValue(type),
): Variable {
  const collection = graph.variableCollections.get(collectionId)
  if (!collection) throw new Error(`Collection "${collectionId}" not found`)
  const variable: Variable = {
    id: nextNodeId(),
    name,
    type,
    collectionId,
    valuesByMode: Object.fromEntries(
      collection.modes.map(({ modeId }) => [modeId, structuredClone(value)]),
    ),
    description: '',
    hiddenFromPublishing: false,
  }
  addVariable(graph, variable)
  return variable
}

export function removeVariable(graph: GraphCore, id: string): void {
  const variable = graph.variables.get(id)
  if (!variable) return
  graph.variables.delete(id)
  const collection = graph.variableCollections.get(variable.collectionId)
  if (collection) collection.variableIds = collection.variableIds.filter((other) => other !== id)
  removeBindingsTo(graph, id)
}

export function addCollection(graph: GraphCore, collection: VariableCollection): void {
  graph.variableCollections.set(collection.id, collection)
  // A collection that is added again keeps the active mode already chosen for it.
  if (!graph.activeMode.has(collection.id))
    graph.activeMode.set(collection.id, collection.defaultModeId)
}

export function createCollection(graph: GraphCore, name: string): VariableCollection {
  const id = nextNodeId()
  const modeId = nextNodeId()
  const collection = {
    id,
    name,
    modes: [{ modeId, name: 'Mode 1' }],
    defaultModeId: modeId,
    variableIds: [],
  }
  addCollection(graph, collection)
  return collection
}

export function removeCollection(graph: GraphCore, id: string): void {
  // The collection has to be still registered here, as its list supplies the variables. The loop
  // runs over a separate array, so the removals don't disturb it.
  for (const variable of getVariablesForCollection(graph, id)) removeVariable(graph, variable.id)
  graph.variableCollections.delete(id)
  graph.activeMode.delete(id)
}
