import type { NodeId } from '../../engine/document/records/node-id'
import { inConflict, isSeparating } from './gates'
import type { Island } from './island'
import { nextPreviewRevisions } from './preview/invalidate-previews'
import { commitZoomPreview } from './workspace/zoom-preview'

/** Runs the island's own graph changes, which must not mark the document dirty. */
export function withoutTracking<Result>(island: Island, action: () => Result): Result {
  island.trackingDepth++
  try {
    return action()
  } finally {
    island.trackingDepth--
  }
}

/** With `changedNodeId`, only the previews that show that node are redrawn. */
export function markDocumentDirty(island: Island, changedNodeId?: NodeId): void {
  const { store } = island
  if (
    island.trackingDepth > 0 ||
    isSeparating(island) ||
    inConflict(island) ||
    store.getState().isReloading
  )
    return
  commitZoomPreview(island)
  // One update: this runs on every keystroke, and each update reruns the screen's selectors.
  store.setState(({ editCounter }) => ({
    editCounter: editCounter + 1,
    saveState: 'dirty',
    previewRevisions: nextPreviewRevisions(island, changedNodeId),
  }))
}

export function bumpViewTick(island: Island): void {
  island.store.setState(({ viewTick }) => ({ viewTick: viewTick + 1 }))
}
