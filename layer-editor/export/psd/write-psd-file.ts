import { type Layer, type PixelData, writePsd } from 'ag-psd'
import { decode } from 'fast-png'
import type { PngBytes, PsdExportReply, PsdExportRequest, PsdLayerRecord } from './worker-messages'

/** The worker's job. It never throws. */
export function writePsdFile(request: PsdExportRequest): PsdExportReply {
  const { width, height, children, compositePng } = request
  try {
    const buffer = writePsd(
      { width, height, children: children.map(toLayer), imageData: decodePng(compositePng) },
      // Without invalidateTextLayers, type layers would be opened with no layout.
      { noBackground: true, generateThumbnail: false, invalidateTextLayers: true },
    )
    return { ok: true, buffer }
  } catch (error) {
    return { ok: false, error: (error instanceof Error && error.message) || 'PSD 文件生成失败。' }
  }
}

function toLayer(record: PsdLayerRecord): Layer {
  const { name, hidden, opacity, blendMode, locked } = record
  const layer: Layer = { name, hidden, opacity, blendMode }
  if (locked) {
    // Some applications ignore `all` and read only the single locks, or only the older flag.
    layer.protected = { all: true, transparency: true, composite: true, position: true }
    layer.transparencyProtected = true
  }
  if (record.kind === 'group') return { ...layer, children: record.children.map(toLayer) }
  const { left, top, png } = record
  if (record.kind === 'text') layer.text = record.text
  return { ...layer, left, top, imageData: decodePng(png) }
}

/** Avoids a 2D canvas, which premultiplies and so alters half-transparent colors. */
function decodePng(png: PngBytes): PixelData {
  const { width, height, data } = decode(png)
  return { width, height, data }
}
