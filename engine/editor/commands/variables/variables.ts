/*
 * Makes undoable changes to variables and collections. A removal first captures what will be lost,
 * then removes it and returns a function that restores it; an addition uses the same pair the
 * other way round, with the removal as its undo. Captures cover the order of the records and the
 * bindings of nodes as well as the records themselves. Renames and value edits instead look their
 * record up by id on each run.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type {
  Variable,
  VariableCollection,
  VariableValue,
} from '../../../document/records/variable'
import type { EditorCommandContext } from '../../command-context'
import { captureBindings } from './bindings'
import { executeRemoval, executeVariableEdit, type Removal, renameWithUndo } from './variable-edit'

export function addVariable(context: EditorCommandContext, variable: Variable): void {
  const add = () => context.graph.addVariable(variable)
  executeAddition(context, 'Add variable', add, (graph) => takeOutVariable(graph, variable.id))
}

/** Removes the variable and every binding to it. */
export function removeVariable(context: EditorCommandContext, id: string): void {
  if (context.graph.variables.has(id))
    executeRemoval(context, 'Remove variable', (graph) => takeOutVariable(graph, id))
}

export function renameVariable(context: EditorCommandContext, id: string, name: string): void {
  renameWithUndo(context, 'Rename variable', (graph) => graph.variables.get(id), name)
}

export function updateVariableValue(
  context: EditorCommandContext,
  id: string,
  modeId: string,
  value: VariableValue,
): void {
  const variable = context.graph.variables.get(id)
  if (!variable) return
  // Copies the value twice: once now, so that later changes by the caller don't reach the history,
  // and again at each write, so that changes to the stored value don't either.
  const setValue = (given: VariableValue | undefined) => {
    const kept = structuredClone(given)
    return (graph: SceneGraph) => {
      // If the variable is gone, the write lands in a throwaway object and has no effect.
      const values = graph.variables.get(id)?.valuesByMode ?? {}
      // The mode had no value of its own before the edit, so undo removes the key instead of
      // storing undefined under it.
      if (kept === undefined) delete values[modeId]
      else values[modeId] = structuredClone(kept)
    }
  }
  const oldValue = variable.valuesByMode[modeId]
  executeVariableEdit(context, 'Update variable value', setValue(value), setValue(oldValue))
}

export function addCollection(context: EditorCommandContext, collection: VariableCollection): void {
  const add = () => context.graph.addCollection(collection)
  executeAddition(context, 'Add collection', add, (graph) =>
    takeOutCollection(graph, collection.id),
  )
}

/** Removes the collection, its variables and every binding to them. */
export function removeCollection(context: EditorCommandContext, id: string): void {
  if (context.graph.variableCollections.has(id))
    executeRemoval(context, 'Remove collection', (graph) => takeOutCollection(graph, id))
}

export function renameCollection(context: EditorCommandContext, id: string, name: string): void {
  renameWithUndo(context, 'Rename collection', (graph) => graph.variableCollections.get(id), name)
}

function executeAddition(
  context: EditorCommandContext,
  label: string,
  add: () => void,
  remove: Removal,
): void {
  // The first run uses the plain `add`. Each undo replaces it with the restore function of that
  // removal, so a redo also brings back the places and bindings captured then.
  let addAgain = add
  const inverse = (graph: SceneGraph) => {
    addAgain = remove(graph)
  }
  executeVariableEdit(context, label, () => addAgain(), inverse)
}

function takeOutVariable(graph: SceneGraph, id: string): () => void {
  const variable = graph.variables.get(id)
  // Has to come before the removal, which takes the bindings away. For a missing variable the list
  // is empty.
  const restore = captureVariables(graph, variable ? [variable] : [], variable?.collectionId ?? '')
  graph.removeVariable(id)
  return restore
}

function takeOutCollection(graph: SceneGraph, id: string): () => void {
  const collection = graph.variableCollections.get(id)
  const order = [...graph.variableCollections.keys()]
  const activeModeId = graph.getActiveModeId(id)
  const restoreVariables = captureVariables(graph, graph.getVariablesForCollection(id), id)
  graph.removeCollection(id)
  return () => {
    if (!collection) return
    // The collection returns before its variables, because `restoreVariables` looks it up in the
    // graph to repair its list of ids.
    graph.addCollection(collection)
    graph.setActiveMode(id, activeModeId)
    restoreKeyOrder(graph.variableCollections, order)
    restoreVariables()
  }
}

/** Returns a function that puts the variables back, in their places and with their bindings. */
function captureVariables(
  graph: SceneGraph,
  variables: readonly Variable[],
  collectionId: string,
): () => void {
  const ids = new Set(variables.map((variable) => variable.id))
  // Two orders are kept: that of the graph's map, across all collections, and that of the
  // collection's own list.
  const storageOrder = [...graph.variables.keys()]
  const listOrder = [...(graph.variableCollections.get(collectionId)?.variableIds ?? [])]
  // Takes in a node if at least one of its fields is bound to a captured variable. The node's
  // whole set of bindings is then saved.
  const boundNodes = [...graph.getAllNodes()].filter((node) =>
    Object.values(node.boundVariables).some((id) => ids.has(id)),
  )
  const restoreBindings = captureBindings(graph, boundNodes)
  return () => {
    for (const variable of variables) graph.addVariable(variable)
    restoreKeyOrder(graph.variables, storageOrder)
    const collection = graph.variableCollections.get(collectionId)
    // The old order leads and ids it lacks follow, without duplicates. With an old list of [a, b,
    // c], a current [a, c, b, d] becomes [a, b, c, d].
    if (collection) collection.variableIds = [...new Set([...listOrder, ...collection.variableIds])]
    // Comes last, when the variables that the bindings name are in the graph again.
    restoreBindings()
  }
}

/** Keys that the order doesn't name come last. */
function restoreKeyOrder<Value>(map: Map<string, Value>, order: readonly string[]): void {
  // A map keeps insertion order, so deleting and setting a key moves it to the end. Doing this
  // once per key in the wanted order sorts the map: [a, c, b] goes through [c, b, a] and [c, a, b]
  // to [a, b, c]. The keys are copied first, so the moves don't affect the loop.
  for (const key of new Set([...order, ...map.keys()])) {
    const value = map.get(key)
    map.delete(key)
    // A key named in the order but absent from the map is skipped, not created.
    if (value !== undefined) map.set(key, value)
  }
}
