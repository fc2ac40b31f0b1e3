import type { FontManifest } from '../../contract/font-manifest'
import type { LayerDocumentBody } from '../../contract/layer-document'
import { REGULAR_STYLE } from '../../engine/fonts/face'
import type { FontManager } from '../../engine/fonts/font-manager'
import { getLayerFontManifest } from '../../renderer/layer-host/layer-documents'
import { cjkFallbackFamily } from './default-family'
import { manifestFontLoader } from './manifest-font-loader'
import { type LoadFont, preloadDocumentFonts } from './preload-document-fonts'

/** The service's manifest, or an empty one: the editor also works with fallback fonts. */
export function loadFontManifest(): Promise<FontManifest> {
  return getLayerFontManifest().catch(() => ({ version: 'fallback', fonts: [] }))
}

/**
 * Installs the manifest's loader and waits for the document's faces and the CJK fallback.
 * The caller removes the loader again with `setHostFontLoader(null)`.
 */
export async function setUpFonts(
  fontManager: FontManager,
  manifest: FontManifest,
  body: LayerDocumentBody,
): Promise<void> {
  const loadFont: LoadFont = (...face) => fontManager.loadFont(...face)
  fontManager.setHostFontLoader(manifestFontLoader(manifest))
  const fallbackFamily = cjkFallbackFamily(manifest)
  if (fallbackFamily) fontManager.setCJKFallbackFamily(fallbackFamily)
  await Promise.allSettled([
    preloadDocumentFonts(manifest, body, loadFont),
    fallbackFamily && loadFont(fallbackFamily, REGULAR_STYLE, ''),
  ])
}
