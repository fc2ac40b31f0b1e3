import { fitLayerText, textFitCandidates } from '../../document/fit-layer-text'
import type { Island } from '../island'
import { invalidatePreviews } from '../preview/invalidate-previews'
import { markDocumentDirty, withoutTracking } from '../tracking'

/**
 * Fits text whenever the scene may have changed: an edit or an undo may leave a box that was never
 * measured, and a font may arrive at any time. Returns the unsubscribe function.
 */
export function keepTextFitted(island: Island): () => void {
  let isScheduled = false
  return island.editor.onEditorEvent('render:requested', () => {
    if (isScheduled) return
    isScheduled = true
    // The command that is running must first finish and record its undo entry.
    queueMicrotask(() => {
      fitTextNow(island)
      isScheduled = false
    })
  })
}

/** Fits the texts whose fonts are loaded. A rebuild does its own fitting. */
export function fitTextNow(island: Island): void {
  const { adapter, isReloading, editCounter } = island.store.getState()
  if (island.disposed || isReloading) return
  const candidateCount = textFitCandidates(adapter).length
  if (withoutTracking(island, () => fitLayerText(island.editor, adapter)) === 0) return
  invalidatePreviews(island)
  // Once fitted, recognized text is no longer a candidate, and its "done" mark must be saved.
  const fittedRecognized = textFitCandidates(adapter).length < candidateCount
  // Growth alone is no reason to save a document that was only opened.
  if (fittedRecognized || editCounter > 0) markDocumentDirty(island)
}
