import { walkRows } from './walk-rows'

/** Arrow keys, Home and End walk through the rows of a menu; other panels keep these keys. */
export function moveMenuFocus(event: KeyboardEvent, panel: HTMLElement): void {
  if (panel.getAttribute('role') !== 'menu') return
  const rows = [...panel.querySelectorAll<HTMLElement>('[role^="menuitem"]:not(:disabled)')]
  walkRows(event, rows)
  if (event.key !== 'Home' && event.key !== 'End') return
  event.preventDefault()
  rows.at(event.key === 'Home' ? 0 : -1)?.focus()
}
