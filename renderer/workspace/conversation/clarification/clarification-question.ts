export interface ClarificationOption {
  /** A capital letter; "D" means a free-text answer. */
  readonly key: string
  readonly text: string
}

/** One question that the designer asks about the brief. */
export interface ClarificationQuestion {
  readonly question: string
  readonly options: readonly ClarificationOption[]
}
