/** What real recognition gets wrong. Each flaw applies to every text of a result. */
export interface SeparationFlaws {
  /** The color to report in place of the true one, as "#RRGGBB". */
  fill?: string
  /** Multiplies the font size of horizontal texts. Their boxes stay correct. */
  sizeFactor?: number
  /** Defaults to "vision", whose text the editor only shrinks to fit. Other text may also grow. */
  recognitionSource?: string
  /** By default only small print needs review. */
  needsReview?: boolean
  /** The separation ends as "partial_failed" but still produces its result. */
  partialFailure?: boolean
}
