import type { SceneNode } from '../../../document/records/scene-node'
import type { CharacterStyle } from '../../../document/records/text-style'
import type { FontKey } from '../../../fonts/face'
import { fontManager } from '../../../fonts/font-manager'
import { characterStyleAt, fontKeyOf } from '../../../fonts/node-fonts'
import { hasGlyph } from '../../../fonts/parsed-face'

export interface TextOutlineSupport {
  supported: boolean
  reason?: 'not-text' | 'empty-text' | 'complex-script' | 'missing-font' | 'missing-glyph'
}

/** Hebrew, Arabic and the Indic scripts, whose glyphs depend on their neighbors. */
const COMPLEX_SCRIPT = /[\u0590-\u08ff\u0900-\u0dff\ufb1d-\ufdff\ufe70-\ufeff]/

/** Whether every character can be outlined, without shaping, from a face of exactly its style. */
export function textOutlineSupport(node: SceneNode): TextOutlineSupport {
  const reason = unsupportedReason(node)
  return reason ? { supported: false, reason } : { supported: true }
}

/** The style's own face if it has the character, else the first fallback face that does. */
export function resolveOutlineFace(style: CharacterStyle, character: string): FontKey | null {
  const [ownFamily, styleName] = fontKeyOf(style)
  const family = [
    ownFamily,
    ...fontManager.getCJKFallbackFamilies(),
    ...fontManager.getArabicFallbackFamilies(),
  ].find((candidate) => hasGlyph(candidate, styleName, character))
  return family ? [family, styleName] : null
}

function unsupportedReason(node: SceneNode): TextOutlineSupport['reason'] {
  if (node.type !== 'TEXT') return 'not-text'
  if (!node.text) return 'empty-text'
  if (COMPLEX_SCRIPT.test(node.text)) return 'complex-script'
  const units = node.text
    .split('')
    .map((unit, offset) => ({ unit, style: characterStyleAt(node, offset) }))
  if (units.some(({ style }) => !fontManager.loadedData(...fontKeyOf(style)))) return 'missing-font'
  if (units.some(({ unit, style }) => unit !== '\n' && !resolveOutlineFace(style, unit)))
    return 'missing-glyph'
  return undefined
}
