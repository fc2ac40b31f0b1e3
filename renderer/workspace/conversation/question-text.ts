export function collapseWhitespace(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** What a question goes by in its answers, with or without the colon that it ends in. */
export function questionKeyText(text: string): string {
  return collapseWhitespace(text)
    .replace(/[:：]\s*$/, '')
    .trim()
}

export function stripLeadingColon(text: string): string {
  return collapseWhitespace(text).replace(/^[:：\s]+/, '')
}

/** Without the "2." or "2、" before it; "3.5 倍" keeps its number. */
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
