import { useSyncExternalStore } from 'react'

const NARROW = '(max-width: 767px)'

/** Whether the window has no room for the editor. */
export function useNarrowScreen(): boolean {
  return useSyncExternalStore(watch, () => window.matchMedia(NARROW).matches)
}

function watch(onChange: () => void): () => void {
  const query = window.matchMedia(NARROW)
  query.addEventListener('change', onChange)
  return () => query.removeEventListener('change', onChange)
}
