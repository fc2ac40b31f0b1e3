import type { StyleRun } from '../../../document/records/text-style'
import type { TextRange } from '../../../render/text/editing/text-boundaries'
import type { TextEditState } from '../../../render/text/editing/text-editor'
import type { Editor } from '../../create-editor'
import { applyText, type EditedText, getEditedText, insertText, replaceStyles } from './edited-text'

/**
 * Some platforms repeat the committed text in an "input" event after "compositionend". An event of
 * type "insertText" is no such event: the user typed the same letter right after the commit.
 */
const REPEATED_COMMIT_WINDOW_MS = 250

/** The text before the composition first changed it. */
interface CompositionSnapshot {
  base: Pick<TextEditState, 'text' | 'cursor' | 'selectionAnchor' | 'replacement'>
  baseRuns: StyleRun[]
  /** The characters that the next composed text replaces: first the selection, then the last one. */
  composed: TextRange
}

/** Moves what arrives in the text area, typed or composed by an input method, into the text. */
interface Composition {
  isComposing(): boolean
  onCompositionStart(): void
  onCompositionUpdate(data: string): void
  onCompositionEnd(data: string): void
  onInput(event: Pick<InputEvent, 'inputType'>): void
}

export function createComposition(
  editor: Editor,
  textArea: { value: string },
  onEdit: () => void,
): Composition {
  let composing = false
  let snapshot: CompositionSnapshot | null = null
  let recentCommit: { text: string; until: number } | null = null

  function replaceComposedText(text: string): void {
    const edited = getEditedText(editor)
    if (!edited) return
    snapshot ??= takeSnapshot(edited)
    const { state } = edited
    const { composed } = snapshot
    const [start, end] = composed
    state.text = state.text.slice(0, start) + text + state.text.slice(end)
    state.cursor = start + text.length
    state.selectionAnchor = null
    snapshot.composed = [start, state.cursor]
    // Not from `baseRuns`: a font that was still loading may have styled characters meanwhile.
    applyText(edited, replaceStyles(edited, composed, text.length))
    onEdit()
  }

  function restoreComposition(): void {
    const edited = getEditedText(editor)
    if (!edited || !snapshot) return
    Object.assign(edited.state, snapshot.base)
    applyText(edited, snapshot.baseRuns)
    onEdit()
  }

  function takeValue(): string {
    const { value } = textArea
    textArea.value = ''
    return value
  }

  function insertTypedText(inputType: string): void {
    const text = takeValue()
    if (!text) return
    const isRepeat =
      inputType !== 'insertText' &&
      text === recentCommit?.text &&
      performance.now() <= recentCommit.until
    recentCommit = null
    const edited = getEditedText(editor)
    if (isRepeat || !edited) return
    insertText(edited, text)
    onEdit()
  }

  return {
    isComposing: () => composing,
    onCompositionStart() {
      composing = true
      recentCommit = null
    },
    onCompositionUpdate(data) {
      if (composing) replaceComposedText(data)
    },
    onCompositionEnd(data) {
      composing = false
      const text = takeValue() || data
      if (text) {
        replaceComposedText(text)
        recentCommit = { text, until: performance.now() + REPEATED_COMMIT_WINDOW_MS }
      } else {
        restoreComposition()
      }
      snapshot = null
    },
    onInput({ inputType }) {
      if (composing) replaceComposedText(textArea.value)
      else insertTypedText(inputType)
    },
  }
}

function takeSnapshot({ node, textEditor, state }: EditedText): CompositionSnapshot {
  const { text, cursor, selectionAnchor, replacement } = state
  return {
    base: { text, cursor, selectionAnchor, replacement },
    baseRuns: node.styleRuns,
    composed: textEditor.getSelectionRange() ?? [cursor, cursor],
  }
}
