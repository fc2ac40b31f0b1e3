/*
 * Wraps a control and watches its pointer and focus events to show a text bubble. One timer serves
 * both hover and focus, and hiding cancels it. The bubble is mounted only while shown and is
 * placed against the wrapper's first child element.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { placeBeside } from './place-beside'
import './tooltip.css'

const HOVER_DELAY_MS = 400

/** Shows the text beside the one element inside it: after a moment's hover, at once on keyboard focus. */
export function Tooltip({ text, children }: { text: string; children: ReactNode }) {
  const target = useRef<HTMLSpanElement>(null)
  const timer = useRef<number>(undefined)
  const [shown, setShown] = useState(false)

  // Clears the earlier timer first, so a focus during the hover delay replaces the wait instead of
  // adding a second one.
  function show(delay: number) {
    window.clearTimeout(timer.current)
    timer.current = window.setTimeout(() => setShown(true), delay)
  }
  // Clearing the timer matters as much as the state: a pointer that leaves before 400 ms must not
  // open the bubble later.
  function hide() {
    window.clearTimeout(timer.current)
    setShown(false)
  }
  useLayoutEffect(() => () => window.clearTimeout(timer.current), [])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only watches the control inside it
    <span
      ref={target}
      className="ov-tooltip-target"
      onPointerEnter={() => show(HOVER_DELAY_MS)}
      onPointerLeave={hide}
      onPointerDown={hide}
      onFocus={(event) => event.target.matches(':focus-visible') && show(0)}
      onBlur={hide}
    >
      {children}
      {shown && <Label text={text} target={target.current?.firstElementChild ?? null} />}
    </span>
  )
}

function Label({ text, target }: { text: string; target: Element | null }) {
  const label = useRef<HTMLSpanElement>(null)
  // A layout effect measures and places the bubble before the browser paints, so it is not seen
  // unplaced.
  useLayoutEffect(() => {
    if (label.current && target)
      placeBeside(label.current, target, { side: 'below', align: 'center' })
  }, [target])
  return createPortal(
    <span ref={label} className="ov-tooltip" aria-hidden>
      {text}
    </span>,
    document.body,
  )
}
