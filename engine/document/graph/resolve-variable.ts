import type { Color } from '../records/color'
import type { NodeId } from '../records/node-id'
import { isVariableAlias, type ResolvedVariableValue } from '../records/variable'
import type { GraphCore } from './graph-core'
import { getActiveModeId, getNodeVariableModeId } from './variable-modes'

/** Follows aliases to a value. Undefined for a missing variable and for an alias cycle. */
export function resolveVariable(
  graph: GraphCore,
  id: string,
  modeId?: string,
  visited?: Set<string>,
): ResolvedVariableValue | undefined {
  const variable = graph.variables.get(id)
  if (!variable || visited?.has(id)) return undefined
  const { collectionId, valuesByMode } = variable
  const mode = modeId ?? getActiveModeId(graph, collectionId)
  const defaultMode = graph.variableCollections.get(collectionId)?.defaultModeId ?? ''
  const value = valuesByMode[mode] ?? valuesByMode[defaultMode] ?? Object.values(valuesByMode)[0]
  if (!isVariableAlias(value)) return value
  return resolveVariable(graph, value.aliasId, mode, (visited ?? new Set<string>()).add(id))
}

/** Resolves the variable in the mode that applies to the node. */
export function resolveVariableForNode(
  graph: GraphCore,
  nodeId: NodeId,
  id: string,
): ResolvedVariableValue | undefined {
  const variable = graph.variables.get(id)
  return (
    variable &&
    resolveVariable(graph, id, getNodeVariableModeId(graph, nodeId, variable.collectionId))
  )
}

export function asColor(value: ResolvedVariableValue | undefined): Color | undefined {
  return typeof value === 'object' && 'r' in value ? value : undefined
}

export function asNumber(value: ResolvedVariableValue | undefined): number | undefined {
  return typeof value === 'number' ? value : undefined
}
