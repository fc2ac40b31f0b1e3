/*
 * Turns a layer document into a scene graph plus the maps that tie the two together. The canvas
 * frame comes first, then the images are loaded and stored by hash, and only then are the layers
 * created, because a layer's fields are read with its image hash from the adapter. A tree with
 * duplicate ids, unresolvable parents or too much nesting is refused with an exception.
 */
import type { LayerDocument, LayerDocumentBody, LayerNode } from '../../contract/layer-document'
import { SceneGraph } from '../../engine/document/graph/scene-graph'
import { reserveNodeIds } from '../../engine/document/records/node-id'
import type { SceneNodeType } from '../../engine/document/records/scene-node'
import {
  CANVAS_FRAME_ID,
  type LayerDocumentAdapter,
  SOURCE_EDIT_GROUP_ROLE,
  storeAssetImage,
  toMetadata,
} from './adapter'
import { layerAssetUrl } from './layer-asset-url'
import { readCanvasImage } from './read-canvas-image'
import { readLayerNode } from './read-layer-node'

/** Drawing and saving recurse through the tree, and far deeper nesting overflows the stack. */
const MAX_LAYER_DEPTH = 256

/** Reads a document and its images into a new scene graph. */
export async function buildLayerGraph(document: LayerDocument): Promise<LayerDocumentAdapter> {
  const body = document.document
  const adapter: LayerDocumentAdapter = {
    graph: createCanvasGraph(body),
    frameId: CANVAS_FRAME_ID,
    protectedNodeId: body.background.node_id,
    imageHashByAssetId: new Map(),
    metadataByNodeId: new Map(body.nodes.map((node) => [node.id, toMetadata(node)])),
  }
  // The images load in parallel, and a single failure rejects the whole build.
  await Promise.all(
    assetIdsOf(document).map(async (assetId) => {
      storeAssetImage(adapter, assetId, await readCanvasImage(layerAssetUrl(document, assetId)))
    }),
  )
  createLayers(adapter, body)
  return adapter
}

function createCanvasGraph({ nodes, canvas }: LayerDocumentBody): SceneGraph {
  // Drawn layers are saved under engine ids, which the root, the page or a new layer would reuse.
  reserveNodeIds(nodes.map(({ id }) => id))
  const graph = new SceneGraph()
  graph.documentColorSpace = 'srgb'
  const page = graph.getPages()[0]!
  graph.updateNode(page.id, { name: '图层编辑' })
  graph.createNodeWithId(CANVAS_FRAME_ID, 'FRAME', page.id, {
    name: '画布',
    x: 0,
    y: 0,
    width: canvas.width,
    height: canvas.height,
    clipsContent: true,
    fills: [],
    strokes: [],
  })
  return graph
}

function assetIdsOf(document: LayerDocument): string[] {
  const assetIds = [
    ...document.document.nodes.filter(({ type }) => type === 'image').map((node) => node.asset_id),
    document.source_asset_id,
    document.clean_background_asset_id,
  ]
  // Empty and missing ids flatten to nothing, and the set loads a shared asset once: 'a', null,
  // 'a' gives just 'a'.
  return [...new Set(assetIds.flatMap((assetId) => assetId || []))]
}

/** Creates the nodes in passes, because a body may list a child before its parent. */
function createLayers(
  { graph, frameId, imageHashByAssetId }: LayerDocumentAdapter,
  body: LayerDocumentBody,
): void {
  // Also serves as the list of nodes created so far. The frame is in it from the start, so a layer
  // that reuses the frame's id counts as a duplicate.
  const depths = new Map([[frameId, 0]])
  let pending = body.nodes
  while (pending.length > 0) {
    const orphans: LayerNode[] = []
    for (const node of pending) {
      // A layer without a parent hangs directly under the canvas frame.
      const parentId = node.parent_id || frameId
      const parentDepth = depths.get(parentId)
      if (parentDepth === undefined) {
        orphans.push(node)
        continue
      }
      if (depths.has(node.id)) throw new Error('图层树包含重复的节点。')
      // The frame has depth 0, so a layer may sit at depth 256, but a child of that layer is
      // refused.
      if (parentDepth >= MAX_LAYER_DEPTH) throw new Error('图层树嵌套过深，无法打开。')
      depths.set(node.id, parentDepth + 1)
      const fields = readLayerNode(node, imageHashByAssetId.get(node.asset_id ?? ''))
      graph.createNodeWithId(node.id, sceneType(node, body), parentId, fields)
    }
    // A pass that places nothing would repeat forever. What remains is in a cycle, or descends
    // from one or from a missing parent.
    if (orphans.length === pending.length) throw new Error('图层树包含无法解析的父节点。 ')
    pending = orphans
  }
}

function sceneType(node: LayerNode, { groups }: LayerDocumentBody): SceneNodeType {
  switch (node.type) {
    case 'frame':
      return 'FRAME'
    case 'group': {
      const isFixed =
        node.id === groups.ai_text_group_id ||
        node.id === groups.user_overlay_group_id ||
        node.role === SOURCE_EDIT_GROUP_ROLE
      // The document's two built-in groups and source edit groups become frames; other groups stay
      // groups.
      return isFixed ? 'FRAME' : 'GROUP'
    }
    case 'text':
      return 'TEXT'
    case 'ellipse':
      return 'ELLIPSE'
    case 'path':
      return 'VECTOR'
    // Images and types without a case of their own also end up here. The original type survives in
    // the metadata record.
    default:
      return 'RECTANGLE'
  }
}
