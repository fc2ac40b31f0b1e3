/*
 * Manages the modes of variable collections and finds the mode that applies to a node. A node's
 * mode comes from the closest node that picks one for the collection, then from the graph's active
 * mode, then from the collection's default. Adding or removing a mode also updates the values of
 * each variable in the collection, so that both stay in step.
 */
import type { NodeId } from '../records/node-id'
import type { VariableMode } from '../records/variable'
import type { GraphCore } from './graph-core'
import { closestNode } from './traversal'
import { getVariablesForCollection } from './variables'

export function findMode(
  graph: GraphCore,
  collectionId: string,
  modeId: string,
): VariableMode | undefined {
  return graph.variableCollections.get(collectionId)?.modes.find((mode) => mode.modeId === modeId)
}

export function getActiveModeId(graph: GraphCore, collectionId: string): string {
  // An empty active mode falls through to the default as well, and an unknown collection gives an
  // empty string.
  return (
    graph.activeMode.get(collectionId) ||
    (graph.variableCollections.get(collectionId)?.defaultModeId ?? '')
  )
}

export function getNodeVariableModeId(
  graph: GraphCore,
  nodeId: NodeId,
  collectionId: string,
): string {
  const owner = closestNode(graph, nodeId, (node) => Boolean(node.variableModes[collectionId]))
  return owner?.variableModes[collectionId] ?? getActiveModeId(graph, collectionId)
}

export function addMode(
  graph: GraphCore,
  collectionId: string,
  modeId: string,
  name: string,
  sourceModeId?: string,
): void {
  const collection = graph.variableCollections.get(collectionId)
  if (!collection) return
  collection.modes.push({ modeId, name })
  for (const { valuesByMode } of getVariablesForCollection(graph, collectionId)) {
    // Without a source mode the default mode's value is taken, and failing that the first value
    // stored. The clone keeps modes from sharing one color or alias object.
    const value =
      valuesByMode[sourceModeId ?? collection.defaultModeId] ?? Object.values(valuesByMode)[0]
    if (value !== undefined) valuesByMode[modeId] = structuredClone(value)
  }
}

export function removeMode(graph: GraphCore, collectionId: string, modeId: string): void {
  const collection = graph.variableCollections.get(collectionId)
  const remaining = collection?.modes.filter((mode) => mode.modeId !== modeId)
  // A collection keeps at least one mode, so removing the last one does nothing.
  if (!collection || !remaining?.[0]) return
  collection.modes = remaining
  if (collection.defaultModeId === modeId) collection.defaultModeId = remaining[0].modeId
  for (const variable of getVariablesForCollection(graph, collectionId))
    delete variable.valuesByMode[modeId]
  // Runs after the default was replaced above, so the active mode moves to a mode that still
  // exists.
  if (graph.activeMode.get(collectionId) === modeId)
    graph.activeMode.set(collectionId, collection.defaultModeId)
}

export function renameMode(
  graph: GraphCore,
  collectionId: string,
  modeId: string,
  name: string,
): void {
  const mode = findMode(graph, collectionId, modeId)
  if (mode) mode.name = name
}

export function setDefaultMode(graph: GraphCore, collectionId: string, modeId: string): void {
  const collection = graph.variableCollections.get(collectionId)
  if (collection && findMode(graph, collectionId, modeId)) collection.defaultModeId = modeId
}
