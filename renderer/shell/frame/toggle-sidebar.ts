const TOGGLE_EVENT = 'orvanta:toggle-sidebar'

/** Toggles the sidebar from anywhere in the page. */
export function toggleSidebar(): void {
  document.dispatchEvent(new Event(TOGGLE_EVENT))
}

export function onToggleSidebar(listener: () => void): () => void {
  document.addEventListener(TOGGLE_EVENT, listener)
  return () => document.removeEventListener(TOGGLE_EVENT, listener)
}
