const STEPS = new Map([
  ['ArrowDown', 1],
  ['ArrowUp', -1],
])

/** The arrow keys lead the focus from row to row, and from an end of the list to the other. */
export function walkRows(event: KeyboardEvent, rows: readonly HTMLElement[]): void {
  const step = STEPS.get(event.key)
  if (!step) return
  event.preventDefault()
  const current = rows.indexOf(document.activeElement as HTMLElement)
  rows.at(current < 0 && step < 0 ? -1 : (current + step) % rows.length)?.focus()
}
