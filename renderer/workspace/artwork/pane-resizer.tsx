/*
 * Lets the user divide the space between conversation and artwork by pointer or keyboard. The
 * width lives in a CSS property on the parent element, not in React state; an observer measures
 * the result for the ARIA values. A drag starts on pointer down, sets widths or hides a pane on
 * each move, and ends when pointer capture is lost. The parent component holds which side is
 * hidden.
 */
import {
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { clamp } from '../../ui/clamp'
import './pane-resizer.css'

export type HiddenSide = 'chat' | 'preview'

/** The minimum width of the artwork pane. */
const MIN_ARTWORK_PX = 400
const MIN_CHAT_PX = 410
/** Dragging a pane down to this width hides it. */
const HIDE_PX = 200
const KEY_STEP_PX = 16
const CHAT_WIDTH_PROPERTY = '--preview-resized-chat'

interface PaneResizerProps {
  /**
   * Undefined while both panes are shown.
   */
  hiddenSide: HiddenSide | undefined
  onHiddenSideChange: (side: HiddenSide | undefined) => void
}

/** The divider between the panes. It must directly follow the conversation pane in their parent. */
export function PaneResizer({ hiddenSide, onHiddenSideChange }: PaneResizerProps) {
  const separator = useRef<HTMLDivElement>(null)
  // Set only during a drag. The start width is kept for a cancel, the offset for the exact place
  // where the divider was grabbed.
  const drag = useRef<{ pointerId: number; startWidth: number; offset: number }>(undefined)
  const [range, setRange] = useState({ min: 0, max: 0, value: 0 })

  function setWidth(width: number) {
    // The limits are measured anew, since the panel may have been resized.
    const { min, max } = widthRange(panelOf(separator).clientWidth)
    panelOf(separator).style.setProperty(CHAT_WIDTH_PROPERTY, `${clamp(width, min, max)}px`)
  }

  // A layout effect's cleanup disconnects the observer before the ref is cleared.
  useLayoutEffect(() => {
    const element = separator.current!
    const observer = new ResizeObserver(() => {
      // Takes the chat's rendered width, which need not equal the last width requested.
      setRange({ ...widthRange(panelOf(separator).clientWidth), value: chatWidth(separator) })
    })
    observer.observe(element.parentElement!)
    // The parent's size determines the limits, the chat pane's size the current value, so both are
    // observed.
    observer.observe(element.previousElementSibling!)
    return () => observer.disconnect()
  }, [])

  // A pane that is shown again gets its default width.
  useEffect(() => {
    // During a drag the width stays, because the pane may reappear before the pointer is released;
    // onLostPointerCapture then does the clearing.
    if (hiddenSide && !drag.current) panelOf(separator).style.removeProperty(CHAT_WIDTH_PROPERTY)
  }, [hiddenSide])

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0) return
    event.preventDefault()
    const startWidth = chatWidth(separator)
    // With the panel at 100, a chat 500 wide and a press at 604, the offset is 4. Moving to 654
    // gives 550, so the divider does not jump.
    const offset = event.clientX - panelOf(separator).getBoundingClientRect().left - startWidth
    drag.current = { pointerId: event.pointerId, startWidth, offset }
    // Moves keep arriving here even when the pointer leaves the thin divider.
    event.currentTarget.setPointerCapture(event.pointerId)
  }

  function onPointerMove(event: PointerEvent) {
    // Also returns when there is no drag.
    if (drag.current?.pointerId !== event.pointerId) return
    const { left, width: panelWidth } = panelOf(separator).getBoundingClientRect()
    const width = event.clientX - left - drag.current.offset
    // In a panel 1200 wide, a width of 180 hides the chat, and 1010 hides the preview, which would
    // have 190 left.
    const side = width <= HIDE_PX ? 'chat' : panelWidth - width <= HIDE_PX ? 'preview' : undefined
    onHiddenSideChange(side)
    // Between the hiding point and the minimum, the width is clamped: 300 gives 410 in that panel.
    if (!side) setWidth(width)
  }

  function onPointerCancel() {
    if (!drag.current) return
    onHiddenSideChange(undefined)
    setWidth(drag.current.startWidth)
    // Clearing the drag here keeps the loss of capture that follows from removing the restored
    // width.
    drag.current = undefined
  }

  function onLostPointerCapture() {
    if (drag.current && hiddenSide) panelOf(separator).style.removeProperty(CHAT_WIDTH_PROPERTY)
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
    // Other keys, such as Tab, keep their default action.
    if (width === undefined) return
    event.preventDefault()
    setWidth(width)
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: an <hr> cannot be focused or dragged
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

type SeparatorRef = RefObject<HTMLElement | null>

function panelOf(element: SeparatorRef): HTMLElement {
  return element.current!.parentElement!
}

function chatWidth(element: SeparatorRef): number {
  return element.current!.previousElementSibling!.getBoundingClientRect().width
}

function widthRange(panelWidth: number): { min: number; max: number } {
  // A panel of 1200 gives 410 to 800. At 700 only 300 remain for the chat, so both limits become
  // 300 and the minimum never exceeds the maximum.
  const max = Math.max(0, panelWidth - MIN_ARTWORK_PX)
  return { min: Math.min(max, MIN_CHAT_PX), max }
}
