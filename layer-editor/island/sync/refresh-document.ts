import type { LayerDocument } from '../../../contract/layer-document'
import { getLayerDocument } from '../../../renderer/layer-host/layer-documents'
import { hasNewResult, separationBusy } from '../../document/document-status'
import { isSeparating } from '../gates'
import type { Island } from '../island'
import { adoptDocumentRecord } from './adopt-document-record'
import { applyServerDocument } from './apply-server-document'
import { CONFLICT } from './conflict'
import { ensureSaved } from './ensure-saved'
import { canKeepEdits } from './unsaved-layers'

/** Fetches the document. With `rebuildOnStable`, a new separation result replaces the graph. */
export async function refreshDocument(
  island: Island,
  rebuildOnStable = false,
): Promise<LayerDocument> {
  const before = island.store.getState().currentDocument
  const { document } = await getLayerDocument(before.id)
  const isNewResult = rebuildOnStable && hasNewResult(before, document)
  if (isNewResult) await island.runningSave
  // The user may have begun to paint or to export during the requests.
  if (island.disposed || (rebuildOnStable && resultMustWait(island))) return document
  if (isNewResult) {
    if (!canKeepEdits(island, document)) {
      const { status, active_separation } = document
      island.store.setState({
        ...CONFLICT,
        currentDocument: { ...island.store.getState().currentDocument, status, active_separation },
      })
      return document
    }
    await showSeparationResult(
      island,
      document,
      separationBusy(before) && island.separationMotion !== null,
    )
  } else {
    adoptDocumentRecord(island, document)
  }
  return document
}

/**
 * Whether a separation's result would discard a painting or get into a running export. A separation
 * blocks both, unless this window does not know of it.
 */
export function resultMustWait(island: Island): boolean {
  const { exportingFormat, hasUnappliedBitmapEdit } = island.store.getState()
  return exportingFormat !== null || (hasUnappliedBitmapEdit && !isSeparating(island))
}

async function showSeparationResult(
  island: Island,
  document: LayerDocument,
  playsReveal: boolean,
): Promise<void> {
  const { store } = island
  if (playsReveal) store.setState({ revealPhase: 'preparing' })
  try {
    await applyServerDocument(island, document)
    const isShown =
      store.getState().currentDocument.stable_separation_id === document.stable_separation_id
    if (island.disposed || !isShown) return
    await ensureSaved(island)
    // Another window has saved the result first, so the next poll shows that.
    if (isSeparating(island)) return
    await island.screen?.afterUpdate()
    if (playsReveal && !island.disposed) await island.separationMotion?.reveal()
  } finally {
    store.setState({ revealPhase: 'idle' })
  }
}
