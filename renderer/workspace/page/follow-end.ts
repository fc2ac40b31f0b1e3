import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'

const NEAR_END_PX = 72

/** Keeps the end of a scroll area in view as long as the user reads there. */
export function useFollowEnd(scroller: RefObject<HTMLElement | null>, content: unknown) {
  const follows = useRef(true)
  const [newBelow, setNewBelow] = useState(false)

  function goToEnd() {
    follows.current = true
    setNewBelow(false)
    scrollToEnd(scroller.current!)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: new content is what moves the view
  useLayoutEffect(() => {
    if (follows.current) scrollToEnd(scroller.current!)
    else if (!isNearEnd(scroller.current!)) setNewBelow(true)
  }, [content, scroller])

  // The composer grows, or the window shrinks.
  useEffect(() => {
    const element = scroller.current!
    const observer = new ResizeObserver(() => follows.current && scrollToEnd(element))
    observer.observe(element)
    return () => observer.disconnect()
  }, [scroller])

  return {
    newBelow,
    goToEnd,
    onScroll() {
      follows.current = isNearEnd(scroller.current!)
      if (follows.current) setNewBelow(false)
    },
  }
}

function scrollToEnd(element: HTMLElement): void {
  element.scrollTop = element.scrollHeight
}

function isNearEnd({ scrollHeight, scrollTop, clientHeight }: HTMLElement): boolean {
  return scrollHeight - scrollTop - clientHeight <= NEAR_END_PX
}
