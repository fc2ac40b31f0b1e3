import type { LayerDocument } from '../../contract/layer-document'

/** A separation has produced a clean background, so the comparison views exist. */
export function hasReconstruction(document: LayerDocument): boolean {
  return Boolean(document.stable_separation_id && document.clean_background_url)
}

export function separationBusy({ status, active_separation }: LayerDocument): boolean {
  return (
    status === 'separating' ||
    status === 'retrying' ||
    active_separation?.status === 'queued' ||
    active_separation?.status === 'running'
  )
}

export function hasNewResult(
  before: LayerDocument,
  { stable_separation_id }: LayerDocument,
): boolean {
  return Boolean(stable_separation_id) && stable_separation_id !== before.stable_separation_id
}

/** Whether nobody has saved the document since its last separation ended. */
export function isUnsavedResult(document: LayerDocument): boolean {
  const { revision, active_separation, stable_separation_id } = document
  return (
    hasReconstruction(document) &&
    active_separation?.id === stable_separation_id &&
    active_separation.input_document_revision === revision - 1
  )
}
