/*
 * Turns the editor's canvas into the message from which the worker writes a PSD. It copies the
 * graph, drops the excluded nodes and renders the whole frame as the composite, then walks the
 * tree, making a record for a group and a rendered PNG for a layer. The walk changes the copy as
 * it goes, so the composite has to come first. One pixel budget and one list of transferable
 * buffers are shared by the whole build.
 */
import type { BlendMode as PsdBlendMode } from 'ag-psd'
import type { SceneGraph } from '../../../engine/document/graph/scene-graph'
import { clamp } from '../../../engine/document/records/clamp'
import type { NodeId } from '../../../engine/document/records/node-id'
import type { Size } from '../../../engine/document/records/point'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import type { Editor } from '../../../engine/editor/create-editor'
import { buildExportScope } from '../../../engine/render/export/export-scope'
import type { LayerDocumentAdapter } from '../../document/adapter'
import { requireRenderer } from '../require-renderer'
import { waitForFonts } from '../wait-for-fonts'
import { layerPixelRect } from './layer-pixel-rect'
import { createPixelBudget, type PixelBudget } from './pixel-budget'
import { renderLayerPng } from './render-layer-png'
import { canExportAsPsdText, psdTextLayer } from './text/psd-text-layer'
import type { PsdExportRequest, PsdLayerProperties, PsdLayerRecord } from './worker-messages'

export interface PsdExportOptions {
  excludedNodeIds?: readonly NodeId[]
  /**
   * A name given here wins over the node's own, unless it is empty.
   */
  nodeNameOverrides?: ReadonlyMap<NodeId, string>
}

interface PsdBuild extends PsdExportOptions {
  editor: Editor
  adapter: LayerDocumentAdapter
  /** A copy of the editor's graph, which the export may change. */
  graph: SceneGraph
  canvas: Size
  budget: PixelBudget
  /**
   * Each rendered layer adds its buffer here. The array is the one returned to the caller, so the
   * records and the list stay in step.
   */
  transfers: ArrayBuffer[]
}

/** Renders the composite and every layer. `transfers` lists the request's PNG buffers. */
export async function buildPsdExportRequest(
  editor: Editor,
  adapter: LayerDocumentAdapter,
  width: number,
  height: number,
  options: PsdExportOptions = {},
): Promise<{ request: PsdExportRequest; transfers: ArrayBuffer[] }> {
  // Comes first, so that a canvas over the limits throws before anything is copied or rendered.
  const budget = createPixelBudget({ width, height })
  const { graph, frame } = copyCanvas(editor, adapter.frameId, options)
  // Text is measured and drawn below, and a font arriving in between would make the layers
  // disagree with the composite.
  await waitForFonts(editor, graph, frame.id)
  const canvas = { x: 0, y: 0, width, height }
  // Must precede `childRecords`, which makes layers visible and opaque in this graph. Rendered
  // afterwards, the composite would show hidden layers.
  const compositePng = await renderLayerPng(editor, graph, frame.id, canvas, canvas)
  const transfers = [compositePng.buffer]
  const build = { ...options, editor, adapter, graph, canvas, budget, transfers }
  const children = await childRecords(build, frame)
  return { request: { width, height, compositePng, children }, transfers }
}

function copyCanvas(
  editor: Editor,
  frameId: NodeId,
  { excludedNodeIds = [] }: PsdExportOptions,
): { graph: SceneGraph; frame: SceneNode } {
  const { graph } = buildExportScope(editor.graph, { scope: 'document' })
  const frame = graph.getNode(frameId)
  if (!frame) throw new Error('PSD 导出画布已损坏，请重新载入。 ')
  if (!graph.getNode(editor.state.currentPageId)) {
    throw new Error('PSD 图层所在页面已损坏，请重新载入。 ')
  }
  // The frame is kept even if it is listed, because the walk starts from it.
  for (const id of excludedNodeIds) if (id !== frameId) graph.deleteNode(id)
  return { graph, frame }
}

async function childRecords(build: PsdBuild, parent: SceneNode): Promise<PsdLayerRecord[]> {
  const records: PsdLayerRecord[] = []
  // One layer at a time: the records keep the order of the children, and the budget can stop the
  // export before the next layer is rendered.
  for (const id of parent.childIds) records.push(await layerRecord(build, id))
  return records
}

async function layerRecord(build: PsdBuild, id: NodeId): Promise<PsdLayerRecord> {
  const { editor, adapter, graph } = build
  const node = graph.getNode(id)
  if (!node) throw new Error('PSD 导出时发现缺失图层。 ')
  // Read before the update below, which resets three of these values on the copy.
  const properties = layerProperties(node, build.nodeNameOverrides?.get(id))
  if (isGroup(node)) {
    return { ...properties, kind: 'group', children: await childRecords(build, node) }
  }

  const rect = layerPixelRect(requireRenderer(editor).text, node, graph)
  // Throws for an empty or oversized layer before memory is spent on its pixels.
  build.budget.addLayer(node.name, rect)
  // The PSD layer carries these properties; baked into its pixels too, they would apply twice.
  graph.updateNode(id, { visible: true, opacity: 1, blendMode: 'NORMAL' })
  const png = await renderLayerPng(editor, graph, id, rect, build.canvas)
  build.transfers.push(png.buffer)
  const layer = { ...properties, left: rect.x, top: rect.y, png }
  // A text record carries its PNG as well as the editable text. The writing mode comes from the
  // adapter because it is looked up by node id in the document's metadata.
  return canExportAsPsdText(node, adapter.metadataByNodeId.get(id)?.writing_mode)
    ? { ...layer, kind: 'text', text: await psdTextLayer(editor, node, graph) }
    : { ...layer, kind: 'pixel' }
}

function layerProperties(node: SceneNode, nameOverride: string | undefined): PsdLayerProperties {
  return {
    name: nameOverride || node.name || '未命名图层',
    hidden: !node.visible,
    opacity: clamp(node.opacity, 0, 1),
    blendMode: psdBlendMode(node),
    locked: node.locked,
  }
}

function psdBlendMode(node: SceneNode): PsdBlendMode {
  // Only a group can pass through in a PSD. A plain layer becomes 'normal', while a group's
  // 'PASS_THROUGH' turns into 'pass through' below.
  if (node.blendMode === 'PASS_THROUGH' && !isGroup(node)) return 'normal'
  // Every blend mode of the engine exists in a PSD under the same words.
  return node.blendMode.toLowerCase().replaceAll('_', ' ') as PsdBlendMode
}

function isGroup({ type }: SceneNode): boolean {
  return type === 'GROUP' || type === 'FRAME'
}
