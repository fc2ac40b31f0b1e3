import { useLocation } from 'react-router'

/** Path and query of the current page. */
export function useLocationPath(): string {
  const { pathname, search } = useLocation()
  return pathname + search
}
