import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'

type ModalProps = Omit<ComponentProps<'dialog'>, 'ref' | 'open' | 'onCancel' | 'onClose'> & {
  /** Called on Escape. When this is omitted, Escape does nothing. */
  onDismiss?: () => void
}

/** An unstyled modal `<dialog>`, open while mounted. The page behind it is inert. */
export function Modal({ onDismiss, ...rest }: ModalProps) {
  const ref = useRef<HTMLDialogElement>(null)

  useLayoutEffect(() => {
    const dialog = ref.current!
    dialog.showModal()
    // showModal() focuses the first button, which a stray Enter would then press.
    dialog.focus()
    const restoreToasts = adoptToasts(dialog)
    return () => {
      restoreToasts()
      // close() restores the previous focus; removing the element would not.
      dialog.close()
    }
  }, [])

  return createPortal(
    <dialog
      {...rest}
      ref={ref}
      tabIndex={-1}
      onCancel={(event) => {
        // File inputs and nested dialogs fire `cancel` too.
        if (event.target !== event.currentTarget) return
        event.preventDefault()
        onDismiss?.()
      }}
      onClose={({ currentTarget: dialog }) => {
        // The browser closes the dialog on a repeated Escape even when `cancel` is prevented.
        if (dialog.isConnected && !dialog.open) dialog.showModal()
      }}
    />,
    document.body,
  )
}

/** Moves the toast container into the modal, where it is neither covered nor inert. */
function adoptToasts(dialog: HTMLDialogElement): () => void {
  const toasts = document.getElementById('toasts')
  if (!toasts) return () => {}
  dialog.append(toasts)
  return () => {
    const modals = [...document.querySelectorAll('dialog:modal')]
    const container = modals.findLast((modal) => modal !== dialog) ?? document.body
    container.append(toasts)
  }
}
