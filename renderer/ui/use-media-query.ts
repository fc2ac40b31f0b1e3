import { useCallback, useSyncExternalStore } from 'react'

/** Whether the window fulfils the condition of a style sheet, such as "(max-width: 767px)". */
export function useMediaQuery(condition: string): boolean {
  const watch = useCallback(
    (onChange: () => void) => {
      const query = window.matchMedia(condition)
      query.addEventListener('change', onChange)
      return () => query.removeEventListener('change', onChange)
    },
    [condition],
  )
  return useSyncExternalStore(watch, () => window.matchMedia(condition).matches)
}
