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
 * Installs the manifest's loader and waits for the document's faces and the CJK fallback. A stalled
 * download counts as failed until `onLateFace` reports its face. The caller removes the loader
 * again with `setHostFontLoader(null)`.
 */
export async function setUpFonts(
  fontManager: FontManager,
  manifest: FontManifest,
  body: LayerDocumentBody,
  onLateFace: () => void,
): Promise<void> {
  const loadFont: LoadFont = (...face) => fontManager.loadFont(...face)
  const loader = manifestFontLoader(manifest, (family, style, data) => {
    fontManager.markLoaded(family, style, data)
    onLateFace()
  })
  fontManager.setHostFontLoader(loader)
  const fallbackFamily = cjkFallbackFamily(manifest)
  if (fallbackFamily) fontManager.setCJKFallbackFamily(fallbackFamily)
  await Promise.allSettled([
    preloadDocumentFonts(manifest, body, loadFont),
    fallbackFamily && loadFont(fallbackFamily, REGULAR_STYLE, ''),
  ])
}
