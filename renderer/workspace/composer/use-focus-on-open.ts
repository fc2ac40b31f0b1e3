import { type RefObject, useEffect, useRef } from 'react'

/** Takes the focus into a popover, which stands at the end of the page and far from its opener. */
export function useFocusOnOpen(selector: string): RefObject<HTMLDivElement | null> {
  const content = useRef<HTMLDivElement>(null)
  useEffect(() => {
    content.current?.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true })
  }, [selector])
  return content
}
