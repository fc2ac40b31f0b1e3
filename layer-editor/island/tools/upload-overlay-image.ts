import type { Size } from '../../../engine/document/records/point'
import { loadGraphicsLibrary } from '../../../engine/render/library/graphics-library'
import { canDecodeImage } from '../../../engine/render/paint/image-cache'
import { readLayerAsset, uploadLayerOverlayImage } from '../../../renderer/layer-host/layer-assets'
import { insertLayerImage } from '../../document/insert-layer-image'
import { assetContentUrl } from '../../document/layer-asset-url'
import { editingLocked } from '../gates'
import type { Island } from '../island'
import { showError } from '../notice'
import { newLayerParentId } from '../structure/source-edit-group'

const MAX_CANVAS_SHARE = 0.6
const UNREADABLE_IMAGE = '无法读取这张图片，请换一张重试。'

/** Uploads an image and adds it as a layer. Never rejects. */
export async function uploadOverlayImage(island: Island, file: File | undefined): Promise<void> {
  if (!file || editingLocked(island)) return
  const { store, editor } = island
  store.setState({ uploading: true, noticeText: '' })
  try {
    const { asset } = await uploadLayerOverlayImage(file)
    const bytes = await readLayerAsset(assetContentUrl(asset.id))
    const imageSize = await decodeSize(bytes)
    if (island.disposed) return
    // A separation or a rebuild that began meanwhile would drop the layer.
    if (editingLocked(island)) throw new Error('当前无法添加图片，请稍后重新添加。')

    const { adapter, currentDocument } = store.getState()
    const { width, height } = insertedSize(imageSize, currentDocument.canvas)
    const parentId = newLayerParentId(island)
    const id = insertLayerImage(editor, adapter, asset.id, bytes, parentId, width, height)
    // Selecting the image would end the typing, and Backspace would then delete the image.
    if (!editor.state.editingTextId && !island.screen?.isTyping()) editor.select([id])
  } catch (error) {
    showError(island, error)
  } finally {
    store.setState({ uploading: false })
  }
}

async function decodeSize(bytes: Uint8Array<ArrayBuffer>): Promise<Size> {
  const bitmap = await createImageBitmap(new Blob([bytes])).catch((cause) => {
    throw new Error(UNREADABLE_IMAGE, { cause })
  })
  const { width, height } = bitmap
  bitmap.close()
  // The browser reads more formats than the canvas, such as AVIF in a file named .jpg.
  if (!canDecodeImage(await loadGraphicsLibrary(), bytes)) throw new Error(UNREADABLE_IMAGE)
  return { width, height }
}

function insertedSize(image: Size, canvas: Size): Size {
  const scale = Math.min(
    1,
    (MAX_CANVAS_SHARE * canvas.width) / image.width,
    (MAX_CANVAS_SHARE * canvas.height) / image.height,
  )
  const scaled = (side: number) => Math.max(1, Math.round(side * scale))
  return { width: scaled(image.width), height: scaled(image.height) }
}
