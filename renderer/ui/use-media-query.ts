import { useCallback, useSyncExternalStore } from 'react'

/** Whether a CSS media query such as "(max-width: 767px)" matches. */
export function useMediaQuery(mediaQuery: string): boolean {
  const subscribe = useCallback(
    (onChange: () => void) => {
      const list = window.matchMedia(mediaQuery)
      list.addEventListener('change', onChange)
      return () => list.removeEventListener('change', onChange)
    },
    [mediaQuery],
  )
  return useSyncExternalStore(subscribe, () => window.matchMedia(mediaQuery).matches)
}
