import type { Font } from 'canvaskit-wasm'
import { advanceWidth } from '../label-pill'

export const ELLIPSIS = '…'

/** The text, shortened with an ellipsis where it is too wide. Empty only when there is no room. */
export function fitText(font: Font, text: string, maxWidth: number): string {
  if (maxWidth <= 0) return ''
  if (advanceWidth(font, text) <= maxWidth) return text
  let room = maxWidth - advanceWidth(font, ELLIPSIS)
  let kept = ''
  for (const character of text) {
    room -= advanceWidth(font, character)
    if (room < 0) break
    kept += character
  }
  return kept + ELLIPSIS
}
