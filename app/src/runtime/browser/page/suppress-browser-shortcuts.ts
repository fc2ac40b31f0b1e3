export type KeyStroke = Pick<
  KeyboardEvent,
  'key' | 'keyCode' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'
>

interface ShortcutOptions {
  readonly isMac: boolean
  readonly hasDeveloperTools: boolean
}

// "Mod" is Command, or Control outside macOS.
const EDIT = ['Mod+Z', 'Mod+Shift+Z', 'Mod+X', 'Mod+C', 'Mod+V', 'Mod+Shift+V', 'Mod+A']
const VIEW = ['Mod+R', 'Mod+Shift+R', 'F5', 'Mod+F5', 'Shift+F5', 'F11']
const WINDOW = ['Mod+W', 'Mod+Shift+W', 'Mod+Q', 'Mod+M']
const KEPT_ON_MAC = [
  ...EDIT,
  ...VIEW,
  ...WINDOW,
  'Mod+Alt+Shift+V',
  'Control+Mod+F',
  'Mod+H',
  'Mod+Alt+H',
]
/** The shortcuts kept outside macOS. Shift+F10 opens the context menu. */
const KEPT_ELSEWHERE = [...EDIT, ...VIEW, ...WINDOW, 'Mod+Y', 'Alt+F4', 'Mod+F4', 'Shift+F10']
const RICH_TEXT = ['Mod+B', 'Mod+I', 'Mod+U']
const DEVELOPER_TOOLS = ['F12', 'Mod+Shift+I', 'Mod+Alt+I']

/** The browser's shortcuts on keys other than letters and function keys. */
const OTHER_BROWSER_SHORTCUTS = [
  'Mod+Shift+Delete',
  'Shift+Escape',
  'BrowserHome',
  'BrowserSearch',
  'BrowserFavorites',
]
const OTHER_ON_MAC = [...OTHER_BROWSER_SHORTCUTS, 'Mod+Shift+Backspace', 'Mod+,']
const OTHER_ELSEWHERE = [...OTHER_BROWSER_SHORTCUTS, 'Alt+Home']

/**
 * Cancels the shortcuts that belong to a browser, not to an application, such as Save page, Print
 * and Find. The page's own listeners still get these keys.
 */
export function suppressBrowserShortcuts(hasDeveloperTools: boolean): void {
  const options = { isMac: navigator.platform.startsWith('Mac'), hasDeveloperTools }
  const onKeyDown = (event: KeyboardEvent) => {
    const [target] = event.composedPath()
    const isRichText = target instanceof HTMLElement && target.isContentEditable
    if (isRichText && RICH_TEXT.includes(shortcutName(event, options.isMac))) return
    if (isBrowserShortcut(event, options)) event.preventDefault()
  }
  // The listener uses the capture phase, because a page may stop the event's propagation.
  window.addEventListener('keydown', onKeyDown, true)
}

export function isBrowserShortcut(
  stroke: KeyStroke,
  { isMac, hasDeveloperTools }: ShortcutOptions,
): boolean {
  const name = shortcutName(stroke, isMac)
  if ((isMac ? KEPT_ON_MAC : KEPT_ELSEWHERE).includes(name)) return false
  if (hasDeveloperTools && DEVELOPER_TOOLS.includes(name)) return false
  if (/^F\d+$/.test(keyName(stroke))) return true
  if (!isLetter(stroke)) return (isMac ? OTHER_ON_MAC : OTHER_ELSEWHERE).includes(name)
  // On macOS, Option types characters and Control moves the caret. Elsewhere, Control+Alt is AltGr.
  return stroke.metaKey || (!isMac && stroke.ctrlKey !== stroke.altKey)
}

function shortcutName(stroke: KeyStroke, isMac: boolean): string {
  const { ctrlKey, metaKey, altKey, shiftKey } = stroke
  const modifiers = [
    isMac && ctrlKey && 'Control',
    (metaKey || (!isMac && ctrlKey)) && 'Mod',
    altKey && 'Alt',
    shiftKey && 'Shift',
  ]
  return [...modifiers.filter(Boolean), keyName(stroke)].join('+')
}

/**
 * Names the key by `keyCode`, as the browser does: the code is a Latin letter on any layout, and
 * 229 for every key that an input method handles.
 */
function keyName(stroke: KeyStroke): string {
  if (stroke.keyCode === 229) return 'Process'
  return isLetter(stroke) ? String.fromCharCode(stroke.keyCode) : stroke.key
}

function isLetter({ keyCode }: KeyStroke): boolean {
  return keyCode >= 65 && keyCode <= 90
}
