import type { LayerDocument } from '../../../contract/layer-document'
import { hasReconstruction, isUnsavedResult } from '../../document/document-status'

// Storage may be unavailable or full; a saved result then counts as edited.

/** Whether the recognized texts or the clean background may hold the user's changes. */
export function mayHoldEditedResult(document: LayerDocument): boolean {
  return hasReconstruction(document) && !isUnsavedResult(document) && !isStoredRevision(document)
}

/**
 * Remembers that the user has not changed the separation's result up to this revision. The service
 * can't tell: the editor itself saves fitted texts and corrected colors.
 */
export function storeUneditedRevision(document: LayerDocument): void {
  if (!hasReconstruction(document)) return
  try {
    localStorage.setItem(storageKey(document.id), String(document.revision))
  } catch {}
}

function isStoredRevision({ id, revision }: LayerDocument): boolean {
  try {
    return localStorage.getItem(storageKey(id)) === String(revision)
  } catch {
    return false
  }
}

function storageKey(documentId: string): string {
  return `layer-editor:unedited-revision:${documentId}`
}
