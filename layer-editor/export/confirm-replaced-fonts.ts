/*
 * Collects the texts that lack a font face, lists them in shortened form, and returns the user's
 * answer.
 */
import type { SceneNode } from '../../engine/document/records/scene-node'
import { parseLocalFontId } from '../fonts/local-font-id'
import { missingFaces } from '../fonts/missing-faces'
import type { Island } from '../island/island'

const MAX_LISTED_TEXTS = 8
const MAX_TEXT_LENGTH = 16

/** Asks before texts are exported in another font than theirs. False if the user declines. */
export async function confirmReplacedFonts(
  island: Island,
  layers: readonly SceneNode[],
): Promise<boolean> {
  // Each text is listed once, with its first missing face, and blank texts are skipped.
  const replaced = layers.flatMap((layer) => {
    const [face] = layer.type === 'TEXT' && layer.text.trim() ? missingFaces(layer) : []
    return face ? `“${shorten(layer.text)}”（${parseLocalFontId(face[0]) ?? face[0]}）` : []
  })
  // Without a screen to ask on, the export goes ahead.
  if (replaced.length === 0 || !island.screen) return true
  // Ten affected texts are shown as eight entries and the total, 10.
  const more = replaced.length > MAX_LISTED_TEXTS ? `等 ${replaced.length} 处文字` : ''
  const list = replaced.slice(0, MAX_LISTED_TEXTS).join('、') + more
  return island.screen.confirm(
    `以下文字的字体无法使用，导出时会换成其他字体：${list}。仍要导出吗？`,
  )
}

function shorten(text: string): string {
  // Spreading splits by code point, so the cut can't halve a surrogate pair.
  const characters = [...text.trim().replace(/\s+/g, ' ')]
  const isLong = characters.length > MAX_TEXT_LENGTH
  return characters.slice(0, MAX_TEXT_LENGTH).join('') + (isLong ? '…' : '')
}
