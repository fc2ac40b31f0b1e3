import { deleteText, type EditedText, insertText } from './edited-text'
import { toggleBold, toggleItalic, toggleUnderline } from './style-toggles'

type KeyStroke = Pick<KeyboardEvent, 'code' | 'shiftKey' | 'altKey' | 'ctrlKey' | 'metaKey'>

const LEFT_MOVES = { plain: 'moveLeft', alt: 'moveWordLeft', mod: 'moveToLineStart' } as const
const RIGHT_MOVES = { plain: 'moveRight', alt: 'moveWordRight', mod: 'moveToLineEnd' } as const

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
  const modifier = modifierOf(key)
  if (code === 'Enter') {
    insertText(edited, '\n')
    return true
  }
  if (code === 'Backspace' || code === 'Delete') {
    const forward = code === 'Delete'
    if (modifier !== 'plain') textEditor[(forward ? RIGHT_MOVES : LEFT_MOVES)[modifier]](true)
    deleteText(edited, forward)
    return true
  }
  const move = caretMoveFor(code, modifier)
  if (!move) return false
  textEditor[move](key.shiftKey)
  editor.requestRender()
  return true
}

/** Returns whether the key was a shortcut. */
export function handleShortcutKey(edited: EditedText, key: KeyStroke): boolean {
  const shortcut = modifierOf(key) === 'mod' ? MOD_SHORTCUTS.get(key.code) : undefined
  shortcut?.(edited)
  return shortcut !== undefined
}

function modifierOf({ metaKey, ctrlKey, altKey }: KeyStroke): 'plain' | 'alt' | 'mod' {
  if (metaKey || ctrlKey) return 'mod'
  return altKey ? 'alt' : 'plain'
}

function caretMoveFor(code: string, modifier: keyof typeof LEFT_MOVES) {
  switch (code) {
    case 'ArrowLeft':
      return LEFT_MOVES[modifier]
    case 'ArrowRight':
      return RIGHT_MOVES[modifier]
    case 'ArrowUp':
      return 'moveUp'
    case 'ArrowDown':
      return 'moveDown'
    case 'Home':
      return 'moveToLineStart'
    case 'End':
      return 'moveToLineEnd'
    default:
      return null
  }
}

function selectAllText({ editor, textEditor }: EditedText): void {
  textEditor.selectAll()
  editor.requestRender()
}
