import type { Editor } from '../../create-editor'

const BLINK_INTERVAL_MS = 530

interface CaretBlink {
  /**
   * Shows the caret and starts the interval anew, so that it stays visible while the user types.
   */
  resetBlink(): void
  stopBlink(): void
}

export function createCaretBlink(editor: Editor): CaretBlink {
  let timer: ReturnType<typeof setInterval> | undefined

  function showCaret(visible: boolean): void {
    if (editor.textEditor) editor.textEditor.caretVisible = visible
    editor.requestRepaint()
  }

  return {
    resetBlink() {
      clearInterval(timer)
      timer = setInterval(() => showCaret(!editor.textEditor?.caretVisible), BLINK_INTERVAL_MS)
      showCaret(true)
    },
    stopBlink: () => clearInterval(timer),
  }
}
