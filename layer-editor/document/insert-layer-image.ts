/*
 * Stores the image's bytes, creates a rectangle filled with them, and registers a matching layer
 * record under the new node's id.
 */
import type { NodeId } from '../../engine/document/records/node-id'
import type { Editor } from '../../engine/editor/create-editor'
import { type LayerDocumentAdapter, storeAssetImage } from './adapter'
import { imageFill } from './image-fill'

const IMAGE_LAYER_NAME = '图片'

/** Adds an uploaded image at its parent's origin, as one undo step. */
export function insertLayerImage(
  editor: Editor,
  adapter: LayerDocumentAdapter,
  assetId: string,
  bytes: Uint8Array,
  parentId: NodeId,
  width: number,
  height: number,
): NodeId {
  // The fill refers to the image by this hash, so the bytes are stored first.
  const hash = storeAssetImage(adapter, assetId, bytes)
  const id = editor.createShape('RECTANGLE', 0, 0, width, height, parentId, IMAGE_LAYER_NAME)
  editor.graph.updateNode(id, { fills: [imageFill(hash, 'FIT')] })
  // The writer takes the type `image` from this record, and its `fit` agrees with the fill's
  // `FIT`.
  adapter.metadataByNodeId.set(id, {
    id,
    type: 'image',
    name: IMAGE_LAYER_NAME,
    parent_id: parentId,
    asset_id: assetId,
    image_scale_mode: 'fit',
    x: 0,
    y: 0,
    width,
    height,
    rotation: 0,
    opacity: 1,
    visible: true,
    locked: false,
  })
  editor.requestRender()
  return id
}
