/*
 * Reports a new height while the user drags the handle or presses an arrow key. The height itself
 * belongs to the parent, and a ref holds only where the current drag began. Both inputs pass
 * through one clamp, so the parent never receives a value outside the given range.
 */
import { type PointerEvent, useRef } from 'react'
import { clamp } from '../../ui/clamp'
import './composer-resize-handle.css'

interface ComposerResizeHandleProps {
  height: number
  min: number
  max: number
  /** The change per arrow key press. */
  step: number
  onResize: (height: number) => void
}

/** The handle on a composer's top edge; dragging up makes the composer taller. */
export function ComposerResizeHandle(props: ComposerResizeHandleProps) {
  const { height, min, max, step, onResize } = props
  const dragStart = useRef<{ y: number; height: number }>(undefined)
  const resize = (requested: number) => onResize(clamp(requested, min, max))

  function startDrag(event: PointerEvent<HTMLDivElement>) {
    if (event.pointerType === 'mouse' && event.button !== 0) return
    event.preventDefault()
    // Capture keeps the moves coming once the pointer leaves the thin handle.
    event.currentTarget.setPointerCapture(event.pointerId)
    dragStart.current = { y: event.clientY, height }
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: an <hr> cannot be focused or dragged
    <div
      className="composer-resize-handle"
      role="separator"
      tabIndex={0}
      aria-label="调整输入框高度"
      aria-orientation="horizontal"
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={height}
      onPointerDown={startDrag}
      onPointerMove={(event) => {
        // Measured from the start of the drag: pressed at y 500 with height 200, a move to 460
        // gives 240.
        if (dragStart.current)
          resize(dragStart.current.height + dragStart.current.y - event.clientY)
      }}
      onLostPointerCapture={() => {
        // Capture is lost after release and after cancellation, so this ends both.
        dragStart.current = undefined
      }}
      onKeyDown={(event) => {
        if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return
        event.preventDefault()
        resize(height + (event.key === 'ArrowUp' ? step : -step))
      }}
    />
  )
}
