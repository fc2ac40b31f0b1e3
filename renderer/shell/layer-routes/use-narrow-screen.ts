import { useMediaQuery } from '../../ui/use-media-query'

/** Whether the window is too narrow for the editor. */
export function useNarrowScreen(): boolean {
  return useMediaQuery('(max-width: 767px)')
}
