import { type RefObject, useEffect, useRef } from 'react'

/** Focuses the first match of `selector` inside a popover when it opens. */
export function useFocusOnOpen(selector: string): RefObject<HTMLDivElement | null> {
  const content = useRef<HTMLDivElement>(null)
  useEffect(() => {
    content.current?.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true })
  }, [selector])
  return content
}
