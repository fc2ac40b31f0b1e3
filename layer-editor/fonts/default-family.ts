import type { FontManifest } from '../../contract/font-manifest'
import { findFamily } from './family-weights'

/** The family of new text and of text that names none. */
export const DEFAULT_LAYER_FAMILY = 'Noto Sans SC'

/** The family that draws Chinese characters which a text's own font lacks. */
export function cjkFallbackFamily(manifest: FontManifest): string | null {
  return findFamily(manifest, DEFAULT_LAYER_FAMILY)?.family ?? null
}
