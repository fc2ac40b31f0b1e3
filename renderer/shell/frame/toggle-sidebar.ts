const TOGGLE_EVENT = 'orvanta:toggle-sidebar'

/** Hides or shows the sidebar of the page; every part of a page may ask for it. */
export function toggleSidebar(): void {
  document.dispatchEvent(new Event(TOGGLE_EVENT))
}

export function onToggleSidebar(listener: () => void): () => void {
  document.addEventListener(TOGGLE_EVENT, listener)
  return () => document.removeEventListener(TOGGLE_EVENT, listener)
}
