/*
 * Turns pointer drags into scrolling of the given element. A press records the pointer and scroll
 * position in a ref, moves scroll relative to that record, and release, cancel or lost capture
 * clears it. A second ref outlives the release, so that the click that follows can be recognised
 * as the end of a drag.
 */
import { type PointerEvent, type RefObject, useRef, useState } from 'react'

/** A press that moves less than this is a click. */
const CLICK_TRAVEL_PX = 4

interface Pan {
  pointerId: number
  x: number
  y: number
  left: number
  top: number
  moved: boolean
}

/** Pans a scroll area by dragging its content. */
export function usePan(scroller: RefObject<HTMLElement | null>, enabled: boolean) {
  const pan = useRef<Pan>(undefined)
  const endedAsPan = useRef(false)
  const [panning, setPanning] = useState(false)

  function end(event: PointerEvent) {
    // Release also loses the capture, so this runs twice; the second call finds no pan and
    // returns.
    if (pan.current?.pointerId !== event.pointerId) return
    pan.current = undefined
    setPanning(false)
  }

  return {
    panning,
    /** Whether this click merely ends a drag. */
    swallowsClick(clickCount: number): boolean {
      // A count of 0, which the DOM reports for keyboard clicks, is not swallowed. Asking clears
      // the flag either way.
      const swallowed = endedAsPan.current && clickCount > 0
      endedAsPan.current = false
      return swallowed
    },
    handlers: {
      onPointerDown(event: PointerEvent<HTMLElement>) {
        endedAsPan.current = false
        if (!enabled || event.button !== 0 || !scroller.current) return
        const { scrollLeft: left, scrollTop: top } = scroller.current
        const { pointerId, clientX: x, clientY: y } = event
        pan.current = { pointerId, x, y, left, top, moved: false }
        event.currentTarget.setPointerCapture(pointerId)
      },
      onPointerMove({ pointerId, clientX, clientY }: PointerEvent) {
        const current = pan.current
        if (current?.pointerId !== pointerId) return
        const x = clientX - current.x
        const y = clientY - current.y
        // Moving 3 px by 2 px (about 3.6) is still a click; once past the limit, small distances
        // pan too.
        if (!current.moved && Math.hypot(x, y) < CLICK_TRAVEL_PX) return
        current.moved = true
        endedAsPan.current = true
        setPanning(true)
        scroller.current?.scrollTo({
          left: current.left - x,
          top: current.top - y,
          behavior: 'instant',
        })
      },
      onPointerUp: end,
      onPointerCancel: end,
      onLostPointerCapture: end,
    },
  }
}
