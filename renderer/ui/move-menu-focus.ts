const STEPS = new Map([
  ['ArrowDown', 1],
  ['ArrowUp', -1],
])

/** Arrow keys, Home and End walk through the rows of a menu; other panels keep these keys. */
export function moveMenuFocus(event: KeyboardEvent, panel: HTMLElement): void {
  if (panel.getAttribute('role') !== 'menu') return
  const rows = [...panel.querySelectorAll<HTMLElement>('[role^="menuitem"]:not(:disabled)')]
  const current = rows.indexOf(document.activeElement as HTMLElement)
  const step = STEPS.get(event.key)
  let next: number
  if (event.key === 'Home') next = 0
  else if (event.key === 'End') next = -1
  else if (step) next = current < 0 && step < 0 ? -1 : (current + step) % rows.length
  else return
  event.preventDefault()
  rows.at(next)?.focus()
}
