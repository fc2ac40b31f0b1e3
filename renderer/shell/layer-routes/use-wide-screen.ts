import { useMediaQuery } from '../../ui/use-media-query'

/** Whether the window is wide enough for the editor. */
export function useWideScreen(): boolean {
  return useMediaQuery('(min-width: 768px)')
}
