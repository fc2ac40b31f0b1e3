import { type PointerEvent, useRef } from 'react'
import './composer-resize-handle.css'

interface ComposerResizeHandleProps {
  height: number
  least: number
  largest: number
  /** What one press of an arrow key changes. */
  step: number
  onResize: (height: number) => void
}

/** Stands on the upper edge of a composer, which grows upwards. */
export function ComposerResizeHandle(props: ComposerResizeHandleProps) {
  const { height, least, largest, step, onResize } = props
  const grip = useRef<{ y: number; height: number }>(undefined)
  const resize = (wanted: number) => onResize(Math.max(least, Math.min(largest, wanted)))

  function take(event: PointerEvent<HTMLDivElement>) {
    if (event.pointerType === 'mouse' && event.button !== 0) return
    event.preventDefault()
    event.currentTarget.setPointerCapture(event.pointerId)
    grip.current = { y: event.clientY, height }
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved
    <div
      className="composer-resize-handle"
      role="separator"
      tabIndex={0}
      aria-label="调整输入框高度"
      aria-orientation="horizontal"
      aria-valuemin={least}
      aria-valuemax={largest}
      aria-valuenow={height}
      onPointerDown={take}
      onPointerMove={(event) => {
        if (grip.current) resize(grip.current.height + grip.current.y - event.clientY)
      }}
      onLostPointerCapture={() => {
        grip.current = undefined
      }}
      onKeyDown={(event) => {
        if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return
        event.preventDefault()
        resize(height + (event.key === 'ArrowUp' ? step : -step))
      }}
    />
  )
}
