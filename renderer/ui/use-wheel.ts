import { type RefObject, useEffect, useEffectEvent } from 'react'

/** React's own wheel listeners are passive and could not keep the page from scrolling or zooming. */
export function useWheel(
  element: RefObject<HTMLElement | null>,
  onWheel: (event: WheelEvent) => void,
): void {
  const react = useEffectEvent(onWheel)
  useEffect(() => {
    const target = element.current
    const listener = (event: WheelEvent) => react(event)
    target?.addEventListener('wheel', listener, { passive: false })
    return () => target?.removeEventListener('wheel', listener)
  }, [element])
}
