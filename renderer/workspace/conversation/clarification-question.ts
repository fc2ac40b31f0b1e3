export interface ClarificationOption {
  /** A capital letter; "D" stands for an answer of the user's own. */
  readonly key: string
  readonly text: string
}

/** One point that the designer wants confirmed. */
export interface ClarificationQuestion {
  readonly question: string
  readonly options: readonly ClarificationOption[]
}
