/*
 * Checks cleaning and numbering of file names against a fake directory that knows only which names
 * are taken.
 */
import { expect, test } from 'vitest'
import { uniqueFileHandle } from './unique-file-handle'

/** A fake directory that contains the given files. */
function folderWith(...names: string[]): FileSystemDirectoryHandle {
  // Like a real directory, it rejects for a missing name unless `create` is set;
  // `uniqueFileHandle` reads that rejection as "free".
  const getFileHandle = async (name: string, options?: { create?: boolean }) => {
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
])('"%s" in a directory with %j is saved as %s', async (name, taken, saved) => {
  expect((await uniqueFileHandle(folderWith(...taken), name)).name).toBe(saved)
})
