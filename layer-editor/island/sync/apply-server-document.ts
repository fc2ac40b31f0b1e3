import type { LayerDocument } from '../../../contract/layer-document'
import type { LayerDocumentAdapter } from '../../document/adapter'
import { buildLayerGraph } from '../../document/build-layer-graph'
import { hasNewResult } from '../../document/document-status'
import { isSameSize } from '../../painting/raster'
import type { Island } from '../island'
import { invalidatePreviews } from '../preview/invalidate-previews'
import { finishTextEdit, selectBackground } from '../selection'
import { loadedState, REPAIR_MODE_OFF, type ViewMode } from '../state'
import { applyViewVisibility } from '../structure/apply-view-visibility'
import { updateProtectedNodeIds } from '../structure/protected-nodes'
import { runTextFit } from '../text/run-text-fit'
import { markDocumentDirty, withoutTracking } from '../tracking'
import { fitWorkspace } from '../workspace/fit-workspace'
import { withRenamedProject } from './rename-project'
import { clearUnconfirmedChanges } from './send-change'
import { withUnsavedLayers } from './unsaved-layers'

/**
 * Rebuilds the graph from a document and clears the undo history. Unsaved edits are discarded, unless
 * the document brings a new separation result. When it can't be read this rejects, and the old graph
 * stays.
 */
export async function applyServerDocument(
  island: Island,
  document: LayerDocument,
  preferredView?: ViewMode,
): Promise<void> {
  if (island.disposed) return
  for (const feature of island.features) feature.beforeRebuild?.()
  finishTextEdit(island)
  island.store.setState({ isReloading: true })
  const fitted = await rebuild(island, document, preferredView).finally(() => {
    island.store.setState({ isReloading: false })
  })
  if (island.disposed) return
  if (fitted) markDocumentDirty(island)
  await Promise.all(island.features.map((feature) => feature.afterLoad?.()))
}

/** Resolves with whether recognized text was fitted. */
async function rebuild(
  island: Island,
  received: LayerDocument,
  preferredView?: ViewMode,
): Promise<boolean> {
  await island.runningSave
  // That save may have produced a newer revision than `received`.
  const { currentDocument } = island.store.getState()
  const document = currentDocument.revision > received.revision ? currentDocument : received
  const isNewResult = hasNewResult(currentDocument, document)
  const shown = isNewResult ? withUnsavedLayers(island, document) : document
  const adapter = await buildLayerGraph(shown)
  if (island.disposed) return false

  replaceDocument(island, withRenamedProject(island, shown), adapter, preferredView)
  if (shown !== document) {
    // The service still lacks the layers that were added to its result.
    island.store.setState({ saveState: 'dirty', savedBody: structuredClone(document.document) })
  }
  applyViewVisibility(island)
  if (!preferredView) selectBackground(island)
  // After an applied bitmap the user goes on where they were painting.
  const isInPlace =
    preferredView && !isNewResult && isSameSize(document.canvas, currentDocument.canvas)
  if (!isInPlace) await fitWorkspace(island)
  return runTextFit(island)
}

function replaceDocument(
  island: Island,
  document: LayerDocument,
  adapter: LayerDocumentAdapter,
  preferredView?: ViewMode,
): void {
  const { editor, store } = island
  editor.flushNudge()
  editor.undo.clear()
  editor.state.enteredContainerId = null
  withoutTracking(island, () => editor.replaceGraph(adapter.graph))
  clearUnconfirmedChanges(island)
  store.setState({ ...loadedState(document, adapter, preferredView), ...REPAIR_MODE_OFF })
  updateProtectedNodeIds(island)
  invalidatePreviews(island)
}
