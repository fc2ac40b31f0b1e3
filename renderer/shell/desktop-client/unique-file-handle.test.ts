/*
 * Checks the chosen file names against a fake folder that holds the given names: cleaning, the
 * default name, counting past taken names, and names with a leading dot.
 */
import { expect, test } from 'vitest'
import { uniqueFileHandle } from './unique-file-handle'

/** A folder as the page's file picker gives it. */
function folderWith(...names: string[]): FileSystemDirectoryHandle {
  const getFileHandle = async (name: string, options?: { create?: boolean }) => {
    // Like the real folder, it rejects a missing name unless asked to create it.
    if (!options?.create && !names.includes(name)) throw new DOMException('', 'NotFoundError')
    return { name }
  }
  return { getFileHandle } as unknown as FileSystemDirectoryHandle
}

test.each([
  ['  a:b?.png ', [], 'a-b-.png'],
  ['', [], 'orvanta-image.png'],
  ['a.png', ['a.png', 'a-1.png'], 'a-2.png'],
  ['.env', ['.env'], '.env-1'],
])('"%s" beside %j is saved as %s', async (name, taken, saved) => {
  expect((await uniqueFileHandle(folderWith(...taken), name)).name).toBe(saved)
})
