/*
 * Writes key strokes as short strings and checks which of them `isBrowserShortcut` claims: on each
 * platform, with developer tools, on a Cyrillic layout and while an input method handles the key.
 */
import { expect, test } from 'vitest'
import { isBrowserShortcut, type KeyStroke } from './suppress-browser-shortcuts'

function stroke(shortcut: string): KeyStroke {
  // Letters have to be lowercase: `s` gets the key code 83, while `F7` or `Delete` gets 0 and is
  // matched by its `key`.
  const parts = shortcut.split('+')
  const key = parts.at(-1)!
  return {
    key,
    keyCode: /^[a-z]$/.test(key) ? key.toUpperCase().charCodeAt(0) : 0,
    ctrlKey: parts.includes('Ctrl'),
    metaKey: parts.includes('Cmd'),
    altKey: parts.includes('Alt'),
    shiftKey: parts.includes('Shift'),
  }
}

const WINDOWS = { isMac: false, hasDeveloperTools: false }

test.each([
  {
    name: 'Windows and Linux',
    options: WINDOWS,
    canceled: 'Ctrl+s Ctrl+h Ctrl+Shift+i Ctrl+Shift+c Ctrl+Shift+Delete Alt+f Alt+Home F7 F12',
    kept: 's Shift+s Ctrl+Alt+s Ctrl+c Ctrl+y Ctrl+Backspace Ctrl+= Ctrl+w Alt+ArrowLeft Alt+F4 F5 F11',
  },
  {
    name: 'macOS',
    options: { ...WINDOWS, isMac: true },
    canceled: 'Cmd+s Cmd+f Cmd+y Cmd+Alt+i Cmd+Alt+c Cmd+, Cmd+Shift+Backspace F7',
    kept: 'Alt+s Ctrl+f Alt+Home Cmd+Shift+z Cmd+Backspace Cmd+0 Cmd+[ Cmd+h Cmd+q Ctrl+Cmd+f',
  },
  {
    name: 'a window with developer tools',
    options: { ...WINDOWS, hasDeveloperTools: true },
    canceled: 'Ctrl+s',
    kept: 'F12 Ctrl+Shift+i',
  },
])('only the shortcuts of the browser are canceled: $name', ({ options, canceled, kept }) => {
  const shortcuts = `${canceled} ${kept}`.split(' ')
  const found = shortcuts.filter((shortcut) => isBrowserShortcut(stroke(shortcut), options))
  // The filter keeps the order, so one comparison catches both a missed shortcut and a kept one
  // that is canceled.
  expect(found).toEqual(canceled.split(' '))
})

test('a Cyrillic layout has the same shortcuts, and IME keystrokes are not shortcuts', () => {
  expect(isBrowserShortcut({ ...stroke('Ctrl+s'), key: 'ы' }, WINDOWS)).toBe(true)
  expect(isBrowserShortcut({ ...stroke('Ctrl+c'), key: 'с' }, WINDOWS)).toBe(false)
  // Code 229 turns the name into Process, so F7 no longer matches as a function key.
  expect(isBrowserShortcut({ ...stroke('F7'), keyCode: 229 }, WINDOWS)).toBe(false)
})
