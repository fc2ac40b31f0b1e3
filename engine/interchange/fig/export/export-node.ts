import { mainComponentOf } from '../../../document/graph/instance-links'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { ancestorsOf, childrenOf } from '../../../document/graph/traversal'
import { definedEntries, keysOf } from '../../../document/records/plain-data'
import { liveFigSource } from '../../../document/records/raw-fields'
import type { SceneNode } from '../../../document/records/scene-node'
import { glyphOutlineRuns } from '../../../fonts/parsed-face'
import type { GUID } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import type { KiwiMatrix, ParentIndex } from '../../kiwi/values'
import { storeExportSettingsPluginData } from '../values/export-settings'
import { resolveMainComponent } from '../values/main-component'
import { mapToFigmaType } from '../values/node-type'
import { exportPluginData, exportRelaunchData, setOwnPluginData } from '../values/plugin-data'
import { computeExportTransform, decomposeFigTransform, isSamePlacement } from '../values/transform'
import { serializeComponentFields } from './component-fields'
import { componentNodeOf } from './content-copies'
import {
  assignExportGuid,
  createFigExportContext,
  drawFreshGuid,
  type FigExportContext,
} from './export-context'
import { serializeGeometry, suppressLiveRawGeometry } from './geometry'
import { serializeLayoutProps } from './layout-props'
import { serializeNodeProps } from './node-props'
import { fractionalPosition, siblingPositions } from './positions'
import { mergeRawFigFields } from './raw-fields'
import { serializeInstanceSymbolData } from './symbol-data'
import { exportVariableModes, serializeVariableBindings, showVariableColors } from './variables'

/** Exports one subtree. Several roots of one message share a context through `sceneNodeToKiwi`. */
export function exportNodeChanges(
  node: SceneNode,
  parentGuid: GUID,
  childIndex: number,
  graph: SceneGraph,
  options?: Partial<FigExportContext>,
): NodeChange[] {
  const position = node.source.orderKey ?? fractionalPosition(childIndex)
  const context = createFigExportContext(graph, options)
  return sceneNodeToKiwi(context, node, { guid: parentGuid, position })
}

/** Like `exportNodeChanges`, with glyph outlines from the loaded fonts. */
export const exportNodeChangesWithOutlines: typeof exportNodeChanges = (
  node,
  parentGuid,
  childIndex,
  graph,
  options,
) =>
  exportNodeChanges(node, parentGuid, childIndex, graph, {
    ...options,
    glyphOutlines: { getGlyphOutlineMetrics: glyphOutlineRuns },
  })

/**
 * Whether an instance is written as a frame: its component is gone, as can happen after a paste, or
 * the user added or rearranged layers in it, which the format doesn't allow in an instance. Inside a
 * component such edits are left out instead, so that the overrides of its instances keep their paths.
 */
function becomesFrame(graph: SceneGraph, instance: SceneNode): boolean {
  const { id, type, childIds } = instance
  if (type !== 'INSTANCE' || childIds.length === 0) return false
  const component = graph.getNode(resolveMainComponent(graph, id))
  if (!component || component.type === 'INSTANCE') return true
  return (
    !ancestorsOf(graph, id).some((ancestor) => ancestor.type === 'COMPONENT') &&
    !isArrangedLike(graph, instance, component)
  )
}

/** Whether the parent holds only copies of the original's layers, in their order. Some may be missing. */
function isArrangedLike(
  graph: SceneGraph,
  parent: SceneNode,
  original: SceneNode | undefined,
): boolean {
  let previous = -1
  return childrenOf(graph, parent.id).every((copy) => {
    const source = componentNodeOf(graph, copy)
    const position = original?.childIds.indexOf(source?.id ?? '') ?? -1
    if (position <= previous) return false
    previous = position
    return isArrangedLike(
      graph,
      copy,
      copy.type === 'INSTANCE' ? mainComponentOf(graph, copy) : source,
    )
  })
}

/** An instance is written without its children: readers fill it from its component. */
export function exportedChildrenOf(graph: SceneGraph, node: SceneNode): SceneNode[] {
  if (node.type === 'INSTANCE' && !becomesFrame(graph, node)) return []
  return graph.getChildren(node.id).filter((child) => !child.internalOnly)
}

/** The changes of the node and its descendants, in pre-order. */
export function sceneNodeToKiwi(
  context: FigExportContext,
  node: SceneNode,
  parentIndex: ParentIndex,
): NodeChange[] {
  // A node is written twice when it is selected and also lies inside a needed component.
  const isRepeat = context.exportedNodeIds.has(node.id)
  context.exportedNodeIds.add(node.id)
  const guid = (!isRepeat && assignExportGuid(context, node.id)) || drawFreshGuid(context)
  const change = { guid, parentIndex, ...serializeNode(context, node) }
  const children = exportedChildrenOf(context.graph, node)
  const positions = siblingPositions(children)
  return [
    change,
    ...children.flatMap((child, index) =>
      sceneNodeToKiwi(context, child, { guid, position: positions[index]! }),
    ),
  ]
}

/**
 * Edits of a component and a switch to another one change an instance without marking its fields as
 * edited, so what it keeps of its import may be stale.
 */
function withComponentEdits(graph: SceneGraph, node: SceneNode): SceneNode {
  const component = node.source.format ? mainComponentOf(graph, node) : undefined
  if (!component) return node
  const { source } = node
  if (source.editedFields.includes('componentId')) {
    const fig = { ...source.fig, symbolOverrides: [], derivedSymbolData: [] }
    return { ...node, source: { ...source, editedFields: keysOf(node), fig } }
  }
  const editedFields = [...source.editedFields, ...component.source.editedFields]
  return { ...node, source: { ...source, editedFields } }
}

function serializeNode(context: FigExportContext, exported: SceneNode): NodeChange {
  const node: SceneNode = {
    ...withComponentEdits(context.graph, exported),
    type: becomesFrame(context.graph, exported) ? 'FRAME' : exported.type,
  }
  const { rawSize, rawTransform } = liveFigSource(node)
  const change: NodeChange = {
    phase: 'CREATED',
    ...serializeType(node),
    name: node.name,
    visible: node.visible,
    opacity: node.opacity,
    ...(node.locked && { locked: true }),
    size: rawSize ? { ...rawSize } : { x: node.width, y: node.height },
    transform:
      rawTransform && placesNode(rawTransform, node)
        ? { ...rawTransform }
        : computeExportTransform(node),
    ...serializeNodeProps(context, node),
    ...serializeComponentFields(context, node),
    ...serializeInstanceSymbolData(context, node),
    ...serializeLayoutProps(context.graph, node),
    ...serializeGeometry(context, suppressLiveRawGeometry(node)),
    ...serializeVariableBindings(context, node),
    ...exportVariableModes(context, node),
  }
  mergeRawFigFields(context, node, change)
  showVariableColors(context.graph, node, change)

  // Plugin data is written last, because the steps above add the engine's own entries to it.
  storeExportSettingsPluginData(node)
  setOwnPluginData(node, 'nodeType', node.type === 'COMPONENT_SET' ? node.type : null)
  if (node.pluginData.length > 0) change.pluginData = exportPluginData(node.pluginData)
  if (node.pluginRelaunchData.length > 0) {
    change.pluginRelaunchData = exportRelaunchData(node.pluginRelaunchData)
  }
  return change
}

function serializeType({ type, booleanOperation = 'UNION' }: SceneNode): NodeChange {
  const operation = booleanOperation === 'EXCLUDE' ? 'XOR' : booleanOperation
  return definedEntries({
    type: mapToFigmaType(type),
    resizeToFit: type === 'GROUP' || undefined,
    pageType: type === 'CANVAS' ? 'DESIGN' : undefined,
    booleanOperation: type === 'BOOLEAN_OPERATION' ? operation : undefined,
  })
}

/**
 * Whether the imported transform still matches the node's placement. Reparenting a node, or
 * resizing a rotated one, makes the transform stale without marking it as edited.
 */
function placesNode(transform: KiwiMatrix, node: SceneNode): boolean {
  const size = { x: node.width, y: node.height }
  return isSamePlacement(decomposeFigTransform({ size, transform }), node)
}
