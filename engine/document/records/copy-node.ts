import { copyPropertyDefinitions, type InstanceOverrides } from './component-fields'
import { copyGeometryPaths } from './geometry-path'
import type { NodeId } from './node-id'
import { createNodeSource } from './node-source'
import { copyEffects, copyLayoutGrids, copyPaints, copyStrokes } from './paint'
import { copyEntries, isEmpty } from './plain-data'
import type { NodeFields, SceneNode } from './scene-node'
import { copyDerivedTextGlyphs, copyStyleRuns } from './text-style'
import { copyVectorNetwork } from './vector-network'

/** "fig-import" shares the node's lists with the copy, which keeps large imports small. */
export type CopyMode = 'deep' | 'fig-import'

function copyOverrides(overrides: InstanceOverrides): InstanceOverrides {
  return isEmpty(overrides) ? {} : structuredClone(overrides)
}

function copyMaps(node: SceneNode): Partial<NodeFields> {
  return {
    boundVariables: { ...node.boundVariables },
    variableModes: { ...node.variableModes },
    overrides: copyOverrides(node.overrides),
    componentPropertyAssignments: { ...node.componentPropertyAssignments },
    componentPropertyValues: { ...node.componentPropertyValues },
  }
}

function copyListsAndRecords(node: SceneNode): Partial<NodeFields> {
  return {
    fills: copyPaints(node.fills),
    strokes: copyStrokes(node.strokes),
    effects: copyEffects(node.effects),
    styleRuns: copyStyleRuns(node.styleRuns),
    figmaDerivedTextGlyphs:
      node.figmaDerivedTextGlyphs && copyDerivedTextGlyphs(node.figmaDerivedTextGlyphs),
    layoutGrids: copyLayoutGrids(node.layoutGrids),
    dashPattern: [...node.dashPattern],
    textDecorationFills: copyPaints(node.textDecorationFills),
    fillGeometry: copyGeometryPaths(node.fillGeometry),
    strokeGeometry: copyGeometryPaths(node.strokeGeometry),
    fontVariations: copyEntries(node.fontVariations),
    fontFeatures: copyEntries(node.fontFeatures),
    gridTemplateColumns: copyEntries(node.gridTemplateColumns),
    gridTemplateRows: copyEntries(node.gridTemplateRows),
    componentPropertyDefinitions: copyPropertyDefinitions(node.componentPropertyDefinitions),
    componentPropertyReferences: copyEntries(node.componentPropertyReferences),
    symbolLinks: copyEntries(node.symbolLinks),
    variantPropSpecs: copyEntries(node.variantPropSpecs),
    pluginData: copyEntries(node.pluginData),
    pluginRelaunchData: copyEntries(node.pluginRelaunchData),
    exportSettings: copyEntries(node.exportSettings),
    figmaDerivedLayout: node.figmaDerivedLayout && { ...node.figmaDerivedLayout },
    gridPosition: node.gridPosition && { ...node.gridPosition },
    arcData: node.arcData && { ...node.arcData },
    vectorNetwork: node.vectorNetwork && copyVectorNetwork(node.vectorNetwork),
    textPicture: node.textPicture && new Uint8Array(node.textPicture),
  }
}

/**
 * The fields for a copy of the node. With a `componentId` the copy is instance content: it names
 * that node as its original and starts with a default `source`.
 */
export function copyNodeFields(
  node: SceneNode,
  componentId?: NodeId | null,
  mode: CopyMode = 'deep',
): NodeFields {
  const fields: NodeFields = {
    // A rest pattern that leaves these three out takes five times as long.
    ...{ ...node, id: undefined, parentId: undefined, childIds: undefined },
    ...copyMaps(node),
    ...(mode === 'deep' && copyListsAndRecords(node)),
  }
  fields.source =
    mode === 'deep' && !componentId ? structuredClone(node.source) : createNodeSource()
  if (componentId) fields.componentId = componentId
  return fields
}

/** A deep copy of the whole record, its id and its place in the tree included. */
export function copyNode(node: SceneNode): SceneNode {
  return Object.assign({ ...node }, copyMaps(node), copyListsAndRecords(node), {
    childIds: [...node.childIds],
    source: structuredClone(node.source),
  })
}
