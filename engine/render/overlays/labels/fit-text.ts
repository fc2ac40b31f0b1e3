import type { Font } from 'canvaskit-wasm'
import type { TextResources } from '../../text/text-resources'
import { labelWidth } from '../label-text'

export const ELLIPSIS = '…'

/** The text, shortened with an ellipsis where it is too wide. Empty only when there is no room. */
export function fitText(
  resources: TextResources,
  font: Font,
  text: string,
  maxWidth: number,
): string {
  const widthOf = (piece: string) => labelWidth(resources, font, piece)
  if (maxWidth <= 0) return ''
  if (widthOf(text) <= maxWidth) return text
  let room = maxWidth - widthOf(ELLIPSIS)
  let kept = ''
  for (const character of text) {
    room -= widthOf(character)
    if (room < 0) break
    kept += character
  }
  return kept + ELLIPSIS
}
