import type { LayerDocumentBody, LayerNode } from '../../contract/layer-document'
import type { SceneGraph } from '../../engine/document/graph/scene-graph'
import { hashImageBytes } from '../../engine/document/records/image-hash'
import type { NodeId } from '../../engine/document/records/node-id'

export const CANVAS_FRAME_ID = 'orvanta-layer-canvas'
export const SOURCE_EDIT_GROUP_ROLE = 'source_edit_group'

/** How a layer document and its scene graph correspond. */
export interface LayerDocumentAdapter {
  readonly graph: SceneGraph
  readonly frameId: NodeId
  /** The background image's node. It is just one of the editor's `protectedNodeIds`. */
  readonly protectedNodeId: NodeId
  readonly imageHashByAssetId: Map<string, string>
  /**
   * The document's records, which carry the fields that the graph has no place for. A record
   * outlives its node, because undo may bring the node back.
   */
  readonly metadataByNodeId: Map<NodeId, LayerNode>
}

/** A deep copy without the recognition data that is never sent back. */
export function toMetadata(node: LayerNode): LayerNode {
  const { baseline_y, confidence, ...metadata } = structuredClone(node)
  return metadata
}

export function findLayerNode(body: LayerDocumentBody, id: NodeId): LayerNode | undefined {
  return body.nodes.find((node) => node.id === id)
}

/** Puts an asset's bytes into the graph's image store and returns their hash. */
export function storeAssetImage(
  adapter: LayerDocumentAdapter,
  assetId: string,
  bytes: Uint8Array,
): string {
  const hash = hashImageBytes(bytes)
  adapter.graph.images.set(hash, bytes)
  adapter.imageHashByAssetId.set(assetId, hash)
  return hash
}
