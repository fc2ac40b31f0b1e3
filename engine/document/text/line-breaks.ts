/** Word processors and slides put these inside a paragraph. A text field shows them as symbols. */
const SOFT_BREAKS = /[\v\f\u0085\u2028\u2029]/g

/** Keeps every offset in the text valid. */
export function replaceSoftBreaks(text: string): string {
  return text.replace(SOFT_BREAKS, '\n')
}

export function normalizeLineBreaks(text: string): string {
  return replaceSoftBreaks(text.replace(/\r\n?/g, '\n'))
}
