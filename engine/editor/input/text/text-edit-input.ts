import type { NodeId } from '../../../document/records/node-id'
import type { Editor } from '../../create-editor'
import { createFrameRequest } from '../frame-request'
import { createCaretBlink } from './caret-blink'
import { createComposition } from './composition'
import { getEditedText } from './edited-text'
import { handleCopy, handleCut, handlePaste } from './text-clipboard'
import { handleCaretKey, handleShortcutKey } from './text-keys'
import './hidden-text-area.css'

/**
 * Hosts find the text area by these classes and move it to the caret, so that the input method's
 * candidate window opens there.
 */
const TEXT_AREA_CLASSES = 'fixed left-0 top-0 h-px w-px opacity-0'
export const HIDDEN_TEXT_AREA_SELECTOR = `body > textarea[aria-hidden="true"][class="${TEXT_AREA_CLASSES}"]`

const CLIPBOARD_HANDLERS = [
  ['copy', handleCopy],
  ['cut', handleCut],
  ['paste', handlePaste],
] as const

/** Feeds the keyboard, input method and clipboard into text edits. Returns a disposer. */
export function attachTextEditInput(canvas: HTMLElement, editor: Editor): () => void {
  let editingId: NodeId | null = null
  let endEditingPeriod: (() => void) | null = null

  function followEditingId(): void {
    if (editor.state.editingTextId === editingId) return
    editingId = editor.state.editingTextId
    endEditingPeriod?.()
    endEditingPeriod = editingId === null ? null : startEditingPeriod(canvas, editor)
  }

  // `editingTextId` has no event of its own; every change of it is followed by a render request.
  const unsubscribe = editor.onEditorEvent('render:requested', followEditingId)
  followEditingId()
  return () => {
    unsubscribe()
    endEditingPeriod?.()
  }
}

/** Owns the text area, the composition and the caret blink of one edit. Returns their disposer. */
function startEditingPeriod(canvas: HTMLElement, editor: Editor): () => void {
  const textArea = createHiddenTextArea()
  const { resetBlink, stopBlink } = createCaretBlink(editor)
  const composition = createComposition(editor, textArea, resetBlink)
  const listeners = new AbortController()
  const { signal } = listeners
  const focus = () => textArea.focus({ preventScroll: true })

  function onKeyDown(event: KeyboardEvent): void {
    const edited = getEditedText(editor)
    if (!edited || composition.isComposing() || event.isComposing) return
    if (event.code === 'Escape') {
      editor.commitTextEdit()
      canvas.focus({ preventScroll: true })
    } else if (handleCaretKey(edited, event)) {
      resetBlink()
    } else if (!handleShortcutKey(edited, event)) {
      return
    }
    event.preventDefault()
  }

  textArea.addEventListener('keydown', onKeyDown, { signal })
  textArea.addEventListener('input', composition.onInput, { signal })
  textArea.addEventListener('compositionstart', composition.onCompositionStart, { signal })
  textArea.addEventListener(
    'compositionupdate',
    ({ data }) => composition.onCompositionUpdate(data),
    { signal },
  )
  textArea.addEventListener('compositionend', ({ data }) => composition.onCompositionEnd(data), {
    signal,
  })
  for (const [type, handle] of CLIPBOARD_HANDLERS) {
    const listener = (event: ClipboardEvent) => {
      const edited = getEditedText(editor)
      if (!edited || !event.clipboardData) return
      event.preventDefault()
      handle(edited, event.clipboardData)
      resetBlink()
    }
    textArea.addEventListener(type, listener, { signal })
  }

  // An undo during the edit would change the node and leave the working text out of date.
  const unsubscribe = editor.onEditorEvent('history:will-change', editor.commitTextEdit)

  // The browser focuses the canvas after the listeners of a press have run. That includes a press
  // which started this edit, so the focus is taken back on the next frame in either case.
  const refocus = createFrameRequest(focus)
  canvas.addEventListener('mousedown', refocus.request, { signal })
  refocus.request()
  focus()
  resetBlink()

  return () => {
    unsubscribe()
    stopBlink()
    refocus.cancel()
    listeners.abort()
    textArea.remove()
  }
}

function createHiddenTextArea(): HTMLTextAreaElement {
  const textArea = document.createElement('textarea')
  textArea.className = TEXT_AREA_CLASSES
  textArea.tabIndex = -1
  textArea.setAttribute('aria-hidden', 'true')
  return document.body.appendChild(textArea)
}
