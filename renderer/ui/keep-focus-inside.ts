/** On Tab: leads the focus from the last control of the panel to its first, and back. */
export function keepFocusInside(event: KeyboardEvent, panel: HTMLElement): void {
  const stops = [
    ...panel.querySelectorAll<HTMLElement>(
      'a[href], button:not(:disabled), input:not(:disabled), textarea:not(:disabled), [tabindex="0"]',
    ),
  ]
  const first = stops[0]
  const last = stops.at(-1)
  if (!first || !last) {
    event.preventDefault()
    return
  }
  const current = document.activeElement
  const outside = !panel.contains(current) || current === panel
  if (event.shiftKey ? outside || current === first : outside || current === last) {
    event.preventDefault()
    ;(event.shiftKey ? last : first).focus()
  }
}
