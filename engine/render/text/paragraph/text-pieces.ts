import type { SceneNode } from '../../../document/records/scene-node'
import type { RunStyle } from '../../../document/records/text-style'
import { applyTextCase } from '../../../document/text/text-case'

/** A stretch of the text in one style, as it is handed to the shaper. */
export interface TextPiece {
  text: string
  /** Absent for text that no style run covers. */
  style?: RunStyle
}

/** Control characters other than tabs and line breaks. Fonts draw them as missing-glyph boxes. */
const CONTROL_CHARACTERS = /[^\P{Cc}\t\n\v\f]/gu
/** The library draws a tab as narrow as a space. */
const TABS = /\t/g
const EM_SPACE = '\u2003'
const LONE_SURROGATES = /\p{Cs}/gu
const ZERO_WIDTH_SPACE = '\u200b'
const REPLACEMENT_CHARACTER = '\ufffd'

/** Splits the displayed text at its style runs. */
export function textPieces(node: SceneNode): TextPiece[] {
  const pieces: TextPiece[] = []
  const displayed = applyTextCase(node.text, node.textCase)
  // The case is applied to the whole text, since a run can begin inside a word.
  const displayedOffset = (offset: number) =>
    displayed.length === node.text.length
      ? offset
      : applyTextCase(node.text.slice(0, offset), node.textCase).length
  let offset = 0
  const takeUntil = (limit: number, style?: RunStyle) => {
    const end = Math.min(Math.max(offset, limit), node.text.length)
    const text = displayed.slice(displayedOffset(offset), displayedOffset(end))
    offset = end
    if (text) pieces.push({ text: shapeable(text), style })
  }
  for (const { start, length, style } of node.styleRuns) {
    takeUntil(start)
    takeUntil(start + length, style)
  }
  takeUntil(node.text.length)
  return pieces
}

/** The piece that holds an offset in the paragraph's text. */
export function pieceAt(pieces: readonly TextPiece[], offset: number): TextPiece | undefined {
  let end = 0
  return pieces.find((piece) => {
    end += piece.text.length
    return offset < end
  })
}

/** The text that the paragraph holds. A text case can make it longer than the node's text. */
export function paragraphText(node: SceneNode): string {
  return textPieces(node)
    .map((piece) => piece.text)
    .join('')
}

/** The text with stand-ins for the characters that no font draws. */
export function shapeable(text: string): string {
  return text
    .replace(CONTROL_CHARACTERS, ZERO_WIDTH_SPACE)
    .replace(TABS, EM_SPACE)
    .replace(LONE_SURROGATES, REPLACEMENT_CHARACTER)
}
