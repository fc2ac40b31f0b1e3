import { autoUpdate, flip, offset, type Placement, shift, useFloating } from '@floating-ui/react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { overlayContainer } from './overlay-container'
import './tooltip.css'

const HOVER_DELAY_MS = 400
const MIDDLEWARE = [offset(8), flip({ padding: 8, crossAxis: false }), shift({ padding: 8 })]

interface TooltipProps {
  text: string
  placement?: Placement
}

/** Labels its single child: after a delay on hover, at once on keyboard focus. */
export function Tooltip({ children, ...bubble }: TooltipProps & { children: ReactNode }) {
  const timer = useRef<number>(undefined)
  const [anchor, setAnchor] = useState<Element | null>(null)

  function show(wrapper: Element, delay: number) {
    window.clearTimeout(timer.current)
    timer.current = window.setTimeout(() => setAnchor(wrapper.firstElementChild), delay)
  }
  function hide() {
    window.clearTimeout(timer.current)
    setAnchor(null)
  }
  useEffect(() => () => window.clearTimeout(timer.current), [])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only observes events of the control inside
    <span
      className="ov-tooltip-target"
      onPointerEnter={(event) => show(event.currentTarget, HOVER_DELAY_MS)}
      onPointerLeave={hide}
      onPointerDown={hide}
      onFocus={(event) => event.target.matches(':focus-visible') && show(event.currentTarget, 0)}
      onBlur={hide}
    >
      {children}
      {anchor && <TooltipBubble {...bubble} anchor={anchor} />}
    </span>
  )
}

// The bubble is a separate component, so that hidden tooltips (hundreds in a list) run no
// positioning hooks.
function TooltipBubble({ text, placement, anchor }: TooltipProps & { anchor: Element }) {
  const { floatingStyles, refs } = useFloating({
    elements: { reference: anchor },
    placement,
    strategy: 'fixed',
    middleware: MIDDLEWARE,
    whileElementsMounted: autoUpdate,
  })
  return createPortal(
    <span ref={refs.setFloating} className="ov-tooltip" style={floatingStyles} aria-hidden>
      {text}
    </span>,
    overlayContainer(anchor),
  )
}
