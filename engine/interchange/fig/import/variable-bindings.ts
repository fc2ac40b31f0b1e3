/*
 * Collects the variable bindings and variable modes of a change into plain records of ids.
 * Bindings come from three places, written into one record in turn, so a later source replaces an
 * earlier one for the same field. Entries that can't be resolved to an id are skipped.
 */
import { isRecord } from '../../../document/records/plain-data'
import { guidRefToString, guidValueToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import { getOwnPluginData, parseOwnJson } from '../values/plugin-data'
import { importVariableConsumption, paintBindingKey } from '../values/variable-fields'

/**
 * Anything but a JSON object gives an empty record, and entries whose id isn't a string are
 * dropped.
 */
export function parseBoundVariablesJson(text: string | undefined): Record<string, string> {
  const json = parseOwnJson(text)
  if (!isRecord(json)) return {}
  return Object.fromEntries(
    Object.entries(json).flatMap(([key, id]) => (typeof id === 'string' ? [[key, id]] : [])),
  )
}

export function importBoundVariables(change: NodeChange): Record<string, string> {
  // The plugin data comes first, as the base that the file's native bindings below may overwrite.
  const bindings = parseBoundVariablesJson(getOwnPluginData(change, 'boundVariables'))
  for (const entry of change.variableConsumptionMap?.entries ?? []) {
    const binding = importVariableConsumption(entry)
    if (binding) bindings[binding.field] = binding.variableId
  }
  for (const list of ['fills', 'strokes'] as const) {
    const paints = list === 'fills' ? change.fillPaints : change.strokePaints
    // The paint's zero-based position goes into the key, so a binding is valid just as long as the
    // paints keep their order.
    paints?.forEach(({ colorVariableBinding, colorVar }, index) => {
      // The direct binding wins, and the alias of `colorVar` is the fallback.
      const variableId =
        guidValueToString(colorVariableBinding?.variableID) ??
        guidRefToString(colorVar?.value?.alias)
      if (variableId) bindings[paintBindingKey(list, index)] = variableId
    })
  }
  return bindings
}

export function importVariableModes(change: NodeChange): Record<string, string> {
  const modes: Record<string, string> = {}
  for (const { variableSetID, variableModeID } of change.variableModeBySetMap?.entries ?? []) {
    const collectionId = guidRefToString(variableSetID)
    const modeId = guidValueToString(variableModeID)
    // Half an entry is useless, so both ids are required. If a collection occurs twice, its last
    // mode stays.
    if (collectionId && modeId) modes[collectionId] = modeId
  }
  return modes
}
