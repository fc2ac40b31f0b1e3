import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { rename, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { flushFolder, flushFolderSync } from './flush-folder'
import { retryWhileInUse, retryWhileInUseSync } from './retry-while-in-use.mjs'

// Both functions write a temporary file and rename it, so a crash never leaves a partial file. They
// flush the file before the rename and the folder after it: otherwise a power failure can leave an
// empty file, or none.

/** Writes the host's own state: creates the folder and makes the file private to the user. */
export function writeStoreFile(filePath: string, text: string): void {
  mkdirSync(dirname(filePath), { recursive: true, mode: 0o700 })
  const temporary = `${filePath}.tmp`
  writeFileSync(temporary, text, { mode: 0o600, flush: true })
  retryWhileInUseSync(() => renameSync(temporary, filePath))
  flushFolderSync(dirname(filePath))
}

export async function writeFileAtomic(filePath: string, bytes: Uint8Array): Promise<void> {
  const temporary = `${filePath}.tmp`
  try {
    await writeFile(temporary, bytes, { flush: true })
    await retryWhileInUse(() => rename(temporary, filePath))
    await flushFolder(dirname(filePath))
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
}
