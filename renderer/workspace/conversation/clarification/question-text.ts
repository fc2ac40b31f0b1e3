export function collapseWhitespace(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** Normalizes a question for matching answers: collapsed whitespace and no trailing colon. */
export function questionKeyText(text: string): string {
  return collapseWhitespace(text)
    .replace(/[:：]\s*$/, '')
    .trim()
}

export function stripLeadingColon(text: string): string {
  return collapseWhitespace(text).replace(/^[:：\s]+/, '')
}

/** Removes a leading "2." or "2、"; "3.5 倍" keeps its number. */
export function stripQuestionNumber(text: string): string {
  return collapseWhitespace(text)
    .replace(/^(?:\d+\s+)?\d+(?:、|[.．](?!\d))/, '')
    .trim()
}

export function firstColonIndex(text: string): number {
  return text.search(/[:：]/)
}

export function textLines(text: string): string[] {
  return text.split(/\r?\n/).map((line) => line.trim())
}
