import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'

const NEAR_BOTTOM_PX = 72

/** Keeps a scroll area at the bottom as content grows, unless the user has scrolled up. */
export function useStickToBottom(scroller: RefObject<HTMLElement | null>, content: unknown) {
  const isStuck = useRef(true)
  const [hasNewContent, setNewBelow] = useState(false)

  function jumpToBottom() {
    isStuck.current = true
    setNewBelow(false)
    scrollToBottom(scroller.current!)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: new content triggers the scroll
  useLayoutEffect(() => {
    if (isStuck.current) scrollToBottom(scroller.current!)
    else if (!isNearBottom(scroller.current!)) setNewBelow(true)
  }, [content, scroller])

  // The area also shrinks when the composer grows or the window is resized.
  useEffect(() => {
    const element = scroller.current!
    const observer = new ResizeObserver(() => isStuck.current && scrollToBottom(element))
    observer.observe(element)
    return () => observer.disconnect()
  }, [scroller])

  return {
    hasNewContent,
    jumpToBottom,
    onScroll() {
      isStuck.current = isNearBottom(scroller.current!)
      if (isStuck.current) setNewBelow(false)
    },
  }
}

function scrollToBottom(element: HTMLElement): void {
  element.scrollTop = element.scrollHeight
}

function isNearBottom({ scrollHeight, scrollTop, clientHeight }: HTMLElement): boolean {
  return scrollHeight - scrollTop - clientHeight <= NEAR_BOTTOM_PX
}
