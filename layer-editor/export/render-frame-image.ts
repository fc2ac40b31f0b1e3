import { bytesToBase64 } from '../../engine/document/records/base64'
import type { NodeId } from '../../engine/document/records/node-id'
import type { Editor } from '../../engine/editor/create-editor'
import { exportRaster } from '../../engine/render/export/export-raster'
import { requireRenderer } from './require-renderer'
import { waitForFonts } from './wait-for-fonts'

export type ImageFormat = 'png' | 'jpg'

const JPEG_QUALITY = 0.92
const JPEG_BACKGROUND = '#ffffff'

/** The frame as a data URL. `width` and `height` are the frame's, before scaling. */
export async function renderFrameImage(
  editor: Editor,
  frameId: NodeId,
  format: ImageFormat,
  width: number,
  height: number,
  scale = 1,
): Promise<string> {
  await waitForFonts(editor, editor.graph, frameId)
  const renderer = requireRenderer(editor)
  const png = exportRaster(
    renderer.graphicsLibrary,
    renderer,
    editor.graph,
    editor.state.currentPageId,
    [frameId],
    { scale, format: 'PNG' },
  )
  if (!png) throw new Error('画布导出失败。 ')
  if (format === 'png') return `data:image/png;base64,${bytesToBase64(png)}`
  const scaled = (length: number) => Math.max(1, Math.round(length * scale))
  return toJpegDataUrl(png, scaled(width), scaled(height))
}

async function toJpegDataUrl(png: Uint8Array, width: number, height: number): Promise<string> {
  const bitmap = await createImageBitmap(new Blob([new Uint8Array(png)], { type: 'image/png' }))
  try {
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    const context = canvas.getContext('2d')
    if (!context) throw new Error('浏览器不支持 JPG 导出。 ')
    context.fillStyle = JPEG_BACKGROUND
    context.fillRect(0, 0, width, height)
    context.drawImage(bitmap, 0, 0, width, height)
    return canvas.toDataURL('image/jpeg', JPEG_QUALITY)
  } finally {
    bitmap.close()
  }
}
