/** What real recognition gets wrong. Each flaw applies to every text of a result. */
export interface SeparationFlaws {
  /** Reported in place of the true color, as "#RRGGBB". */
  fill?: string
  /** Multiplies the font size of all but columns. The box stays true. */
  sizeFactor?: number
  /** The editor only shrinks text from "vision", the default; other text also grows. */
  recognitionSource?: string
  /** By default only small print needs review. */
  needsReview?: boolean
  /** The separation ends as "partial_failed", but with its result. */
  partialFailure?: boolean
}
