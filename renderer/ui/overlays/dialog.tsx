import { type PointerEvent, type ReactNode, useId } from 'react'
import './dialog.css'
import { Modal } from './modal'

interface DialogProps {
  title: string
  /** When this is omitted, only the dialog's actions can close the dialog. */
  onClose?: () => void
  /** Enable this only on dialogs that hold no input to lose. */
  closeOnBackdrop?: boolean
  /** A blocking dialog also blurs the page behind it. */
  blocking?: boolean
  /** Buttons, the primary one last. */
  actions: ReactNode
  children: ReactNode
}

/** A modal dialog with a title and actions, open while mounted. */
export function Dialog({
  title,
  onClose,
  closeOnBackdrop = false,
  blocking = false,
  actions,
  children,
}: DialogProps) {
  const titleId = useId()
  return (
    <Modal
      className="ov-dialog"
      data-blocking={blocking}
      aria-labelledby={titleId}
      onDismiss={onClose}
      onPointerDown={(event) => closeOnBackdrop && isBackdropPress(event) && onClose?.()}
    >
      <h2 id={titleId}>{title}</h2>
      <div className="ov-dialog-text">{children}</div>
      <div className="ov-dialog-actions">{actions}</div>
    </Modal>
  )
}

/** A press on `::backdrop` targets the dialog itself, outside its bounds. */
function isBackdropPress({ target, currentTarget, clientX, clientY }: PointerEvent): boolean {
  if (target !== currentTarget) return false
  const { left, top, right, bottom } = currentTarget.getBoundingClientRect()
  return clientX < left || clientX > right || clientY < top || clientY > bottom
}
