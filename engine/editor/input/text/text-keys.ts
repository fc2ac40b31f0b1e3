import { deleteText, type EditedText, insertText } from './edited-text'
import { toggleBold, toggleItalic, toggleUnderline } from './style-toggles'

type KeyStroke = Pick<KeyboardEvent, 'code' | 'shiftKey' | 'altKey' | 'ctrlKey' | 'metaKey'>

/** How far a key moves the caret or deletes. */
type Reach = 'character' | 'word' | 'line'

const LEFT_MOVES = {
  character: 'moveLeft',
  word: 'moveWordLeft',
  line: 'moveToLineStart',
} as const
const RIGHT_MOVES = {
  character: 'moveRight',
  word: 'moveWordRight',
  line: 'moveToLineEnd',
} as const

/** Copy, cut and paste are missing on purpose: canceling their keys would suppress their events. */
const MOD_SHORTCUTS = new Map([
  ['KeyA', selectAllText],
  ['KeyB', toggleBold],
  ['KeyI', toggleItalic],
  ['KeyU', toggleUnderline],
])

/** Handles Enter, Backspace, Delete and the navigation keys. Returns false for any other key. */
export function handleCaretKey(edited: EditedText, key: KeyStroke): boolean {
  const { editor, textEditor } = edited
  const { code } = key
  const reach = reachOf(key)
  if (code === 'Enter') {
    insertText(edited, '\n')
    return true
  }
  if (code === 'Backspace' || code === 'Delete') {
    const forward = code === 'Delete'
    const isToTheRight = forward === (edited.state.textDirection === 'LTR')
    if (reach !== 'character' && !textEditor.hasSelection())
      textEditor[(isToTheRight ? RIGHT_MOVES : LEFT_MOVES)[reach]](true)
    deleteText(edited, forward)
    return true
  }
  const move = caretMoveFor(key, reach)
  if (!move) return false
  textEditor[move](key.shiftKey)
  editor.requestRender()
  return true
}

/** Returns whether the key was a shortcut. */
export function handleShortcutKey(edited: EditedText, key: KeyStroke): boolean {
  // AltGr, which types characters, is reported as Ctrl with Alt on Windows.
  const isCommand = (key.metaKey || key.ctrlKey) && !key.altKey
  const shortcut = isCommand ? MOD_SHORTCUTS.get(key.code) : undefined
  shortcut?.(edited)
  return shortcut !== undefined
}

/** Words are Option's on macOS and Ctrl's elsewhere; only macOS has a Command key. */
function reachOf({ metaKey, ctrlKey, altKey }: KeyStroke): Reach {
  if (metaKey) return 'line'
  return ctrlKey || altKey ? 'word' : 'character'
}

function caretMoveFor({ code, ctrlKey }: KeyStroke, reach: Reach) {
  switch (code) {
    case 'ArrowLeft':
      return LEFT_MOVES[reach]
    case 'ArrowRight':
      return RIGHT_MOVES[reach]
    case 'ArrowUp':
      return 'moveUp'
    case 'ArrowDown':
      return 'moveDown'
    case 'Home':
      return ctrlKey ? 'moveToTextStart' : 'moveToLineStart'
    case 'End':
      return ctrlKey ? 'moveToTextEnd' : 'moveToLineEnd'
    default:
      return null
  }
}

function selectAllText({ editor, textEditor }: EditedText): void {
  textEditor.selectAll()
  editor.requestRender()
}
