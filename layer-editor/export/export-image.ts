import { downloadLayerAsset } from '../../renderer/layer-host/layer-assets'
import { createLayerExport } from '../../renderer/layer-host/layer-documents'
import type { Island } from '../island/island'
import type { Surface } from '../island/state'
import { adoptSeparation } from '../island/sync/adopt-document-record'
import type { ImageFormat } from './encode-image'
import { renderFrameImage } from './render-frame-image'
import { runExport } from './run-export'

/** Registers the surface's image with the service as an export and downloads it from there. */
export function exportImage(island: Island, format: ImageFormat, surface: Surface): Promise<void> {
  return runExport(island, format, surface, async () => {
    const { adapter, currentDocument } = island.store.getState()
    const { width, height } = currentDocument.canvas
    const dataUrl = await renderFrameImage(island.editor, adapter.frameId, format, width, height)
    const { document, export: record } = await createLayerExport(
      currentDocument.id,
      format,
      dataUrl,
    )
    // Another window may have separated the document meanwhile.
    adoptSeparation(island, document)
    return downloadLayerAsset(record.download_url, `orvanta-layer-${record.id}.${format}`)
  })
}
