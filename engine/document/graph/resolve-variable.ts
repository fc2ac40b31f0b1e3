import type { Color } from '../records/color'
import type { NodeId } from '../records/node-id'
import { isVariableAlias, type ResolvedVariableValue } from '../records/variable'
import type { GraphCore } from './graph-core'
import { getActiveModeId, getNodeVariableModeId } from './variable-modes'

/**
 * Follows aliases to a value. Undefined for a missing variable and for an alias cycle. `modeId`
 * belongs to the variable's own collection; others on the way are in their active mode.
 */
export function resolveVariable(
  graph: GraphCore,
  id: string,
  modeId?: string,
  visited = new Set<string>(),
): ResolvedVariableValue | undefined {
  const ownCollectionId = graph.variables.get(id)?.collectionId
  const modeOf = (collectionId: string) =>
    (collectionId === ownCollectionId ? modeId : undefined) ?? getActiveModeId(graph, collectionId)
  return followAliases(graph, id, modeOf, visited)
}

/** Resolves the variable in the modes that apply to the node. */
export function resolveVariableForNode(
  graph: GraphCore,
  nodeId: NodeId,
  id: string,
): ResolvedVariableValue | undefined {
  const modeOf = (collectionId: string) => getNodeVariableModeId(graph, nodeId, collectionId)
  return followAliases(graph, id, modeOf, new Set())
}

function followAliases(
  graph: GraphCore,
  id: string,
  modeOf: (collectionId: string) => string,
  visited: Set<string>,
): ResolvedVariableValue | undefined {
  const variable = graph.variables.get(id)
  if (!variable || visited.has(id)) return undefined
  const { collectionId, valuesByMode } = variable
  const defaultMode = graph.variableCollections.get(collectionId)?.defaultModeId ?? ''
  const value =
    valuesByMode[modeOf(collectionId)] ??
    valuesByMode[defaultMode] ??
    Object.values(valuesByMode)[0]
  if (!isVariableAlias(value)) return value
  return followAliases(graph, value.aliasId, modeOf, visited.add(id))
}

export function asColor(value: ResolvedVariableValue | undefined): Color | undefined {
  return typeof value === 'object' && 'r' in value ? value : undefined
}

export function asNumber(value: ResolvedVariableValue | undefined): number | undefined {
  return typeof value === 'number' ? value : undefined
}
