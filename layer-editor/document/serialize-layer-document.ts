import type { LayerDocumentBody, LayerNode } from '../../contract/layer-document'
import type { SceneGraph } from '../../engine/document/graph/scene-graph'
import type { NodeId } from '../../engine/document/records/node-id'
import { findLayerNode, type LayerDocumentAdapter } from './adapter'
import { writeLayerNode } from './write-layer-node'

export const BROKEN_CANVAS_MESSAGE = '画布节点已损坏，请重新载入。 '

/** A copy of the last body received, with the layers of the canvas frame in tree order. */
export function serializeLayerDocument(
  graph: SceneGraph,
  savedBody: LayerDocumentBody,
  adapter: LayerDocumentAdapter,
): LayerDocumentBody {
  const { frameId, imageHashByAssetId, metadataByNodeId } = adapter
  if (!graph.getNode(frameId)) throw new Error(BROKEN_CANVAS_MESSAGE)
  const body = structuredClone(savedBody)
  const background = findLayerNode(body, body.background.node_id)
  if (!background) throw new Error('受保护背景不存在。 ')
  const assetIdByHash = new Map([...imageHashByAssetId].map(([assetId, hash]) => [hash, assetId]))

  const writeChildren = (parentId: NodeId): LayerNode[] =>
    graph.getChildren(parentId).flatMap((node) => {
      // The background node shows the current view's image, so its saved record is used instead.
      const record =
        node.id === background.id
          ? background
          : writeLayerNode(node, metadataByNodeId.get(node.id), adapter, assetIdByHash)
      // Descendants of an unwritten node stay out too: without their parent the body is unreadable.
      return record ? [record, ...writeChildren(node.id)] : []
    })

  return { ...body, nodes: writeChildren(frameId) }
}
