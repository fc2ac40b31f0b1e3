import type { SceneNode } from '../../engine/document/records/scene-node'
import type { FontKey } from '../../engine/fonts/face'
import { fontManager } from '../../engine/fonts/font-manager'
import { nodeFontKeys } from '../../engine/fonts/node-fonts'

/**
 * The faces of a text that a substitute stands in for. The renderer reports a font as loaded even
 * when another weight, or the fallback family for a machine font, is drawn in its place.
 */
export function missingFaces(node: SceneNode): FontKey[] {
  return nodeFontKeys(node).filter(
    ([family, style]) =>
      fontManager.localRenderingFamily(family) !== family ||
      !fontManager.isStyleLoaded(family, style),
  )
}
