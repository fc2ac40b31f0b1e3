import { type ReactNode, useEffect, useId, useRef } from 'react'
import { createPortal } from 'react-dom'
import './dialog.css'
import { keepFocusInside } from './keep-focus-inside'

interface DialogProps {
  title: string
  /** Without it the dialog cannot be left but by its actions. */
  onClose?: () => void
  /** A press beside it closes it too: for notices that lose nothing. */
  closeBeside?: boolean
  /** Also blurs the page behind it. */
  blocking?: boolean
  /** Buttons, the red one last. */
  actions: ReactNode
  children: ReactNode
}

/** Mounted means open: keeps the focus inside and gives it back at the end. */
export function Dialog({
  title,
  onClose,
  closeBeside = false,
  blocking = false,
  actions,
  children,
}: DialogProps) {
  const panel = useRef<HTMLDivElement>(null)
  const titleId = useId()

  useEffect(() => {
    const before = document.activeElement as HTMLElement | null
    panel.current?.focus()
    return () => before?.focus()
  }, [])

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      if (event.key === 'Escape' && !event.isComposing) onClose?.()
      if (event.key === 'Tab' && panel.current) keepFocusInside(event, panel.current)
    }
    document.addEventListener('keydown', onKeyDown)
    return () => document.removeEventListener('keydown', onKeyDown)
  }, [onClose])

  return createPortal(
    <div
      className="ov-dialog-scrim"
      data-blocking={blocking}
      onPointerDown={(event) => {
        if (closeBeside && event.target === event.currentTarget) onClose?.()
      }}
    >
      <div
        ref={panel}
        className="ov-dialog"
        role="dialog"
        aria-modal
        aria-labelledby={titleId}
        tabIndex={-1}
      >
        <h2 id={titleId}>{title}</h2>
        <div className="ov-dialog-text">{children}</div>
        <div className="ov-dialog-actions">{actions}</div>
      </div>
    </div>,
    document.body,
  )
}
