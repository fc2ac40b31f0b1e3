/** UTF-16 offsets; the end is exclusive. */
export type TextRange = [start: number, end: number]

const graphemeSegmenter = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

/**
 * Tests the start of a grapheme. Chinese characters do not match, so an unbroken run of them
 * counts as one word.
 */
const WORD_SEPARATOR = /^[\s.,;:!?()[\]{}<>/\\|@#$%^&~+=\-*_"'`]/

/** The user-perceived character at the offset. Empty outside the text. */
export function graphemeAt(text: string, offset: number): TextRange {
  const grapheme = graphemeSegmenter.segment(text).containing(offset)
  if (grapheme) return [grapheme.index, grapheme.index + grapheme.segment.length]
  return offset < 0 ? [0, 0] : [text.length, text.length]
}

/**
 * Looks up the grapheme before the offset. At 0 that lookup is outside the text and gives 0 again.
 */
export function previousGraphemeBoundary(text: string, offset: number): number {
  return graphemeAt(text, offset - 1)[0]
}

export function nextGraphemeBoundary(text: string, offset: number): number {
  return graphemeAt(text, offset)[1]
}

export function nearestGraphemeBoundary(text: string, offset: number): number {
  const [start, end] = graphemeAt(text, offset)
  // A tie goes to the start: offset 1 in an emoji of two units gives 0.
  return offset - start <= end - offset ? start : end
}

export function previousWordStart(text: string, offset: number): number {
  // Separators go first, then the word: in "one, two", offset 5 moves to 3 and then to 0.
  return skipBackward(text, skipBackward(text, offset, isSeparator), isWordPart)
}

export function nextWordEnd(text: string, offset: number): number {
  return skipForward(text, skipForward(text, offset, isSeparator), isWordPart)
}

/** The word that touches the offset. Empty between two separators. */
export function wordAt(text: string, offset: number): TextRange {
  // Snaps to the grapheme's start so that neither search begins inside a character. In "one-two",
  // offset 3 is the hyphen, and searching backward finds "one".
  const [start] = graphemeAt(text, offset)
  return [skipBackward(text, start, isWordPart), skipForward(text, start, isWordPart)]
}

function isSeparator(grapheme: string): boolean {
  return WORD_SEPARATOR.test(grapheme)
}

function isWordPart(grapheme: string): boolean {
  return !isSeparator(grapheme)
}

function skipBackward(text: string, from: number, matches: (grapheme: string) => boolean): number {
  let offset = from
  while (offset > 0) {
    const start = previousGraphemeBoundary(text, offset)
    // Tests whole graphemes, so the result never splits one if `from` is a boundary.
    if (!matches(text.slice(start, offset))) break
    offset = start
  }
  return offset
}

function skipForward(text: string, from: number, matches: (grapheme: string) => boolean): number {
  let offset = from
  while (offset < text.length) {
    const end = nextGraphemeBoundary(text, offset)
    if (!matches(text.slice(offset, end))) break
    offset = end
  }
  return offset
}
