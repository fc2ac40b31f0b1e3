import { Fragment } from 'react'

// The browser wraps an unbroken run of kerned or joined letters very slowly: 100,000 of them
// block the page for seconds on every layout.

const MAX_WORD_LENGTH = 500

/** The text with a `<wbr>` after every `MAX_WORD_LENGTH` characters without whitespace. */
export function BreakableText({ text }: { text: string }) {
  return splitLongWords(text).map((chunk, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the chunks have no identity and no state
    <Fragment key={index}>
      {index > 0 && <wbr />}
      {chunk}
    </Fragment>
  ))
}

function splitLongWords(text: string): string[] {
  const chunks: string[] = []
  let start = 0
  // Matches each word, and a long one in pieces.
  for (const { 0: piece, index } of text.matchAll(new RegExp(`\\S{1,${MAX_WORD_LENGTH}}`, 'gu'))) {
    if (piece.length < MAX_WORD_LENGTH) continue
    chunks.push(text.slice(start, index + piece.length))
    start = index + piece.length
  }
  return [...chunks, text.slice(start)]
}
