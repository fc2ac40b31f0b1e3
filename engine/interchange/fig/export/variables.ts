/*
 * Writes a node's links to variables: colors of paints, bindings of other fields, and the modes
 * chosen for collections. GUIDs assigned for this export take precedence, and otherwise the id
 * itself is parsed as a GUID. Colors can also be resolved into the paints, so that they look right
 * where the variable is unknown.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { withVariableColors } from '../../../document/graph/variable-colors'
import { isEmpty } from '../../../document/records/plain-data'
import type { SceneNode } from '../../../document/records/scene-node'
import { type GUID, guidToString, parseGuid, parseStrictGuid } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import type { KiwiPaint, VariableDataMapEntry } from '../../kiwi/values'
import { setOwnPluginData } from '../values/plugin-data'
import { paintBindingKey, VARIABLE_FIELD_MAP } from '../values/variable-fields'
import type { FigExportContext } from './export-context'

function variableGuid(context: FigExportContext, variableId: string): GUID {
  return context.varIdToGuid?.get(variableId) ?? parseGuid(variableId)
}

export function bindPaintColorVariable(
  context: FigExportContext,
  paint: KiwiPaint,
  variableId: string | undefined,
): KiwiPaint {
  if (!variableId) return paint
  // Returns a copy, so a paint that is shared with other nodes stays unbound.
  return { ...paint, colorVariableBinding: { variableID: variableGuid(context, variableId) } }
}

const PAINT_LISTS = [
  ['fillPaints', 'fills'],
  ['strokePaints', 'strokes'],
] as const

/**
 * Gives paints with a variable the color that the node shows. What they store may be outdated, and
 * a document that they are pasted into doesn't have the variable.
 */
export function showVariableColors(graph: SceneGraph, node: SceneNode, change: NodeChange): void {
  const shown = withVariableColors(graph, node)
  for (const [field, list] of PAINT_LISTS) {
    // Only lists that the change already has are updated; none is added to it.
    if (!change[field]) continue
    change[field] = change[field].map((paint, index) => {
      // Paints are matched by index, so the change's list must be in the order of the node's. A
      // paint without a counterpart stays as it is.
      const shownPaint = shown[list][index]
      const isBound = paint.colorVar || node.boundVariables[paintBindingKey(list, index)]
      if (!shownPaint || !isBound) return paint
      // The color's alpha stays the paint's own, or 1 if it has none, and the shown opacity only
      // fills a gap. A stored opacity of 0.5 thus survives the new color.
      return {
        ...paint,
        color: { ...shownPaint.color, a: paint.color?.a ?? 1 },
        opacity: paint.opacity ?? shownPaint.opacity,
      }
    })
  }
}

/** Paint bindings have no `VariableField`, so all bindings also go into our own plugin data. */
export function serializeVariableBindings(context: FigExportContext, node: SceneNode): NodeChange {
  const guidsByKey: Record<string, string> = {}
  const entries: VariableDataMapEntry[] = []
  for (const [key, variableId] of Object.entries(node.boundVariables)) {
    const variable = context.graph.variables.get(variableId)
    // A binding to a variable that the graph doesn't have is left out of both the message and the
    // plugin data.
    if (!variable) continue
    const guid = variableGuid(context, variableId)
    guidsByKey[key] = guidToString(guid)
    const variableField = VARIABLE_FIELD_MAP.get(key)
    // The GUID is already recorded for the plugin data at this point, so a key without a field is
    // missing only from the consumption map.
    if (!variableField) continue
    const value = { alias: { guid } }
    entries.push({
      variableData: { value, dataType: 'ALIAS', resolvedDataType: variable.type },
      variableField,
    })
  }
  const hasBindings = !isEmpty(guidsByKey)
  setOwnPluginData(node, 'boundVariables', hasBindings ? JSON.stringify(guidsByKey) : null)
  return entries.length > 0 ? { variableConsumptionMap: { entries } } : {}
}

export function exportVariableModes(context: FigExportContext, node: SceneNode): NodeChange {
  const entries = Object.entries(node.variableModes).flatMap(([collectionId, modeId]) => {
    const guid = context.varIdToGuid?.get(collectionId) ?? parseStrictGuid(collectionId)
    const variableModeID = context.modeIdToGuid?.get(modeId) ?? parseStrictGuid(modeId)
    // An entry needs both GUIDs. If either the collection or the mode has none, the pair is
    // dropped and the others are still written.
    return guid && variableModeID ? [{ variableSetID: { guid }, variableModeID }] : []
  })
  return entries.length > 0 ? { variableModeBySetMap: { entries } } : {}
}
