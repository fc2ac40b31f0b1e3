import { type RefObject, useEffect, useEffectEvent } from 'react'

/** React's `onWheel` is passive and cannot prevent the page from scrolling or zooming. */
export function useWheel(
  element: RefObject<HTMLElement | null>,
  onWheel: (event: WheelEvent) => void,
): void {
  const handleWheel = useEffectEvent(onWheel)
  useEffect(() => {
    const target = element.current
    const listener = (event: WheelEvent) => handleWheel(event)
    target?.addEventListener('wheel', listener, { passive: false })
    return () => target?.removeEventListener('wheel', listener)
  }, [element])
}
