/*
 * Feeds parseShellFolder a registry export as text, so the parsing is tested without Windows.
 */
import { expect, test } from 'vitest'
import { parseShellFolder } from './shell-folders'

/**
 * The parser splits values at CRLF and joins hex lines that end in a backslash and CRLF, so the
 * line endings are converted below.
 */
const EXPORTED = String.raw`Windows Registry Editor Version 5.00

[HKEY_CURRENT_USER\Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders]
"My Pictures"=hex(2):25,00,55,00,53,00,45,00,52,00,50,00,52,00,4f,00,46,00,49,\
  00,4c,00,45,00,25,00,5c,00,4f,00,6e,00,65,00,44,00,72,00,69,00,76,00,65,00,\
  5c,00,fe,56,47,72,00,00
"{374de290-123f-4565-9164-39c4925e467b}"="D:\\我的 下载"
"My Music"="%UNSET%\\Music"
`.replaceAll('\n', '\r\n')

// %UNSET% has no variable and stays as it is, which leaves a path that is not absolute and gives
// undefined. "My Video" is not in the export at all.
test.each([
  ['My Pictures', 'C:\\Users\\李\\OneDrive\\图片'],
  ['{374DE290-123F-4565-9164-39C4925E467B}', 'D:\\我的 下载'],
  ['My Music', undefined],
  ['My Video', undefined],
])('the shell folder %s is %s', (name, expected) => {
  expect(parseShellFolder(EXPORTED, name, { USERPROFILE: 'C:\\Users\\李' })).toBe(expected)
})
