import { saveBlob } from '../../renderer/api/client/save-blob'
import type { Island } from '../island/island'
import type { Surface } from '../island/state'
import { fitTextNow } from '../island/text/keep-text-fitted'
import { exportPsd } from './psd/export-psd'
import { psdFileName } from './psd/psd-file-name'
import { runExport } from './run-export'
import { surfaceOptions } from './surface-options'

/** Writes the surface's layers as a PSD on this machine and downloads it. */
export function exportPsdFile(island: Island, surface: Surface): Promise<void> {
  return runExport(island, 'psd', surface, async () => {
    const { adapter, currentDocument } = island.store.getState()
    const { width, height } = currentDocument.canvas
    // The export copies the graph, so the boxes must hold their text by then.
    fitTextNow(island)
    const options = surfaceOptions(island, surface)
    const blob = await exportPsd(island.editor, adapter, width, height, options)
    await saveBlob(blob, psdFileName(island.store.getState().currentDocument.project_name))
    return true
  })
}
