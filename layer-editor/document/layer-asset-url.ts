/*
 * Chooses the URL of an asset's content: the document's own for its source and clean background,
 * otherwise a path built from the id.
 */
import type { LayerDocument } from '../../contract/layer-document'

export function assetContentUrl(assetId: string): string {
  return `/api/v2/layer-assets/${encodeURIComponent(assetId)}/content`
}

export function layerAssetUrl(document: LayerDocument, assetId: string): string {
  if (assetId === document.source_asset_id) return document.source_url
  // A clean background without a URL falls through to the built path.
  if (assetId === document.clean_background_asset_id && document.clean_background_url) {
    return document.clean_background_url
  }
  return assetContentUrl(assetId)
}
