/** What real recognition gets wrong. Each flaw applies to every text of a result. */
export interface SeparationFlaws {
  /** Reported in place of the true color, as "#RRGGBB". */
  fill?: string
  /** Multiplies the font size of horizontal texts. Their boxes stay correct. */
  sizeFactor?: number
  /** The editor only shrinks text from "vision", the default; other text also grows. */
  recognitionSource?: string
  /** By default only small print needs review. */
  needsReview?: boolean
  /** The separation ends as "partial_failed", but with its result. */
  partialFailure?: boolean
}
