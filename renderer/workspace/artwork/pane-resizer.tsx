import {
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import './pane-resizer.css'

export type HiddenSide = 'chat' | 'preview'

/** Always left to the artwork. */
const ARTWORK_PX = 400
const LEAST_CHAT_PX = 410
/** A side that a drag makes as narrow as this hides. */
const HIDE_PX = 200
const KEY_STEP_PX = 16
const WIDTH = '--preview-resized-chat'

interface PaneResizerProps {
  hiddenSide: HiddenSide | undefined
  onHiddenSideChange: (side: HiddenSide | undefined) => void
}

/** The line between conversation and artwork. It stands behind the conversation, in their panel. */
export function PaneResizer({ hiddenSide, onHiddenSideChange }: PaneResizerProps) {
  const separator = useRef<HTMLDivElement>(null)
  const drag = useRef<{ pointerId: number; startWidth: number; offset: number }>(undefined)
  const [range, setRange] = useState({ min: 0, max: 0, value: 0 })

  function setWidth(width: number) {
    const { min, max } = widthRange(panelOf(separator).clientWidth)
    panelOf(separator).style.setProperty(WIDTH, `${Math.min(max, Math.max(min, width))}px`)
  }

  // A later clean-up would leave the observer a moment in which the line is gone.
  useLayoutEffect(() => {
    const line = separator.current!
    const observer = new ResizeObserver(() => {
      setRange({ ...widthRange(panelOf(separator).clientWidth), value: chatWidth(separator) })
    })
    observer.observe(line.parentElement!)
    observer.observe(line.previousElementSibling!)
    return () => observer.disconnect()
  }, [])

  // A side that comes back takes its usual share.
  useEffect(() => {
    if (hiddenSide && !drag.current) panelOf(separator).style.removeProperty(WIDTH)
  }, [hiddenSide])

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0) return
    event.preventDefault()
    const startWidth = chatWidth(separator)
    const offset = event.clientX - panelOf(separator).getBoundingClientRect().left - startWidth
    drag.current = { pointerId: event.pointerId, startWidth, offset }
    event.currentTarget.setPointerCapture(event.pointerId)
  }

  function onPointerMove(event: PointerEvent) {
    if (drag.current?.pointerId !== event.pointerId) return
    const { left, width: whole } = panelOf(separator).getBoundingClientRect()
    const width = event.clientX - left - drag.current.offset
    const side = width <= HIDE_PX ? 'chat' : whole - width <= HIDE_PX ? 'preview' : undefined
    onHiddenSideChange(side)
    if (!side) setWidth(width)
  }

  function onPointerCancel() {
    if (!drag.current) return
    onHiddenSideChange(undefined)
    setWidth(drag.current.startWidth)
    drag.current = undefined
  }

  function onLostPointerCapture() {
    if (drag.current && hiddenSide) panelOf(separator).style.removeProperty(WIDTH)
    drag.current = undefined
  }

  function onKeyDown(event: KeyboardEvent) {
    const widths: Record<string, number> = {
      ArrowLeft: chatWidth(separator) - KEY_STEP_PX,
      ArrowRight: chatWidth(separator) + KEY_STEP_PX,
      Home: range.min,
      End: range.max,
    }
    const width = widths[event.key]
    if (width === undefined) return
    event.preventDefault()
    setWidth(width)
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule cannot be moved
    <div
      ref={separator}
      className={`pane-resizer ${hiddenSide ? 'is-pane-hidden' : ''}`}
      role="separator"
      aria-orientation="vertical"
      aria-label="调整对话区域宽度"
      aria-valuemin={Math.round(range.min)}
      aria-valuemax={Math.round(range.max)}
      aria-valuenow={Math.round(range.value)}
      aria-hidden={hiddenSide !== undefined}
      tabIndex={hiddenSide ? -1 : 0}
      onKeyDown={onKeyDown}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerCancel={onPointerCancel}
      onLostPointerCapture={onLostPointerCapture}
    />
  )
}

type Line = RefObject<HTMLElement | null>

function panelOf(line: Line): HTMLElement {
  return line.current!.parentElement!
}

function chatWidth(line: Line): number {
  return line.current!.previousElementSibling!.getBoundingClientRect().width
}

function widthRange(panelWidth: number): { min: number; max: number } {
  const max = Math.max(0, panelWidth - ARTWORK_PX)
  return { min: Math.min(max, LEAST_CHAT_PX), max }
}
