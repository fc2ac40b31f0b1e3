import { readLayerAsset, resolveLayerAssetUrl } from '../../renderer/layer-host/layer-assets'
import { layerAssetUrl } from '../document/layer-asset-url'
import type { Island } from '../island/island'

/** Reads a data URL or an asset of the service, unless the graph holds its bytes already. */
export async function readDocumentImage(island: Island, url: string): Promise<Blob> {
  if (url.startsWith('data:')) return (await fetch(url)).blob()
  const bytes = bytesInGraph(island, url) ?? (await readLayerAsset(resolveLayerAssetUrl(url)))
  return new Blob([bytes.slice()])
}

function bytesInGraph({ store }: Island, url: string): Uint8Array | undefined {
  const { adapter, currentDocument } = store.getState()
  for (const [assetId, hash] of adapter.imageHashByAssetId) {
    if (layerAssetUrl(currentDocument, assetId) === url) return adapter.graph.images.get(hash)
  }
  return undefined
}
