import { findLayerNode, storeAssetImage } from '../../document/adapter'
import { layerAssetUrl } from '../../document/layer-asset-url'
import { readCanvasImage } from '../../document/read-canvas-image'
import type { Island } from '../island'
import { showError } from '../notice'
import { invalidatePreviews } from '../preview/invalidate-previews'
import { applyViewVisibility } from '../structure/apply-view-visibility'

/** Loads background images that the graph lacks after a bitmap was applied without a rebuild. */
export async function loadBackgrounds(island: Island): Promise<void> {
  const { currentDocument, savedBody, adapter } = island.store.getState()
  const background = findLayerNode(savedBody, adapter.protectedNodeId)
  for (const assetId of [currentDocument.source_asset_id, background?.asset_id]) {
    if (island.disposed || !assetId || adapter.imageHashByAssetId.has(assetId)) continue
    storeAssetImage(
      adapter,
      assetId,
      await readCanvasImage(layerAssetUrl(currentDocument, assetId)),
    )
    if (island.disposed) return
    // An export may be showing the other view, and restores this one when it ends.
    if (!island.store.getState().exportingFormat) applyViewVisibility(island)
    invalidatePreviews(island)
  }
}

/** Call when a record was taken without a rebuild. A failure is shown; the next call retries. */
export function refreshBackgrounds(island: Island): void {
  loadBackgrounds(island).catch((error) => showError(island, error))
}
