import type { KeyboardEvent } from 'react'

const ARROW_STEPS = new Map([
  ['ArrowDown', 1],
  ['ArrowUp', -1],
])

/** Moves the focus through the items with the arrow keys, wrapping around at the ends. */
export function moveListFocus(event: KeyboardEvent, items: readonly HTMLElement[]): void {
  const step = ARROW_STEPS.get(event.key)
  if (!step) return
  event.preventDefault()
  const current = items.indexOf(document.activeElement as HTMLElement)
  items.at(current < 0 && step < 0 ? -1 : (current + step) % items.length)?.focus()
}

/** The `onKeyDown` handler of a `role="menu"` element: arrow keys, Home and End. */
export function moveMenuFocus(event: KeyboardEvent<HTMLElement>): void {
  const menu = event.currentTarget
  // React also bubbles events out of portals, such as a nested popover's.
  if (event.nativeEvent.isComposing || !menu.contains(event.target as Node)) return
  const items = [...menu.querySelectorAll<HTMLElement>('[role^="menuitem"]:not(:disabled)')]
  moveListFocus(event, items)
  if (event.key !== 'Home' && event.key !== 'End') return
  event.preventDefault()
  items.at(event.key === 'Home' ? 0 : -1)?.focus()
}
