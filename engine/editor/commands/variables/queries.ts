/*
 * Reads variables and collections from the context's graph, without touching the history or
 * requesting a render. Lookups by id give undefined when nothing has that id.
 */
import type { Color } from '../../../document/records/color'
import type { Variable, VariableCollection, VariableType } from '../../../document/records/variable'
import type { EditorCommandContext } from '../../command-context'

export function getVariable({ graph }: EditorCommandContext, id: string): Variable | undefined {
  // Gives the stored record itself, not a copy, so a change made directly to it has no undo step
  // and requests no render.
  return graph.variables.get(id)
}

export function getVariablesByType(
  { graph }: EditorCommandContext,
  type: VariableType,
): Variable[] {
  return graph.getVariablesByType(type)
}

export function getVariablesForCollection({ graph }: EditorCommandContext, id: string): Variable[] {
  return graph.getVariablesForCollection(id)
}

export function getVariableCount({ graph }: EditorCommandContext): number {
  return graph.variables.size
}

export function getCollection(
  { graph }: EditorCommandContext,
  id: string,
): VariableCollection | undefined {
  return graph.variableCollections.get(id)
}

export function getCollections({ graph }: EditorCommandContext): VariableCollection[] {
  // The array is new and can be reordered freely, but its records are the stored ones. They come
  // in the map's key order, which undoing a removal restores.
  return [...graph.variableCollections.values()]
}

export function getCollectionCount({ graph }: EditorCommandContext): number {
  return graph.variableCollections.size
}

/** Resolves the variable in the active modes. */
export function resolveColorVariable(
  { graph }: EditorCommandContext,
  id: string,
): Color | undefined {
  return graph.resolveColorVariable(id)
}

/** Resolves the variable in the active modes. */
export function resolveNumberVariable(
  { graph }: EditorCommandContext,
  id: string,
): number | undefined {
  return graph.resolveNumberVariable(id)
}
