import { randomUUID } from 'node:crypto'
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { flushFolder, flushFolderSync } from './flush-folder'
import { retryWhileInUse, retryWhileInUseSync } from './retry-while-in-use.mjs'

// These functions write a temporary file and rename it, so a crash never leaves a partial file. They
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

export function writeFileAtomic(filePath: string, bytes: Uint8Array): Promise<void> {
  return writeAndRename(`${filePath}.tmp`, bytes, () => filePath)
}

/**
 * Like `writeFileAtomic`, for a path in the folder that depends on which files exist. It is chosen
 * when the content is on the disk, so that concurrent writes can't choose the same free path.
 */
export function writeFileAtChosenPath(
  folder: string,
  bytes: Uint8Array,
  choosePath: () => string,
): Promise<void> {
  return writeAndRename(join(folder, `.${randomUUID()}.tmp`), bytes, choosePath)
}

async function writeAndRename(
  temporary: string,
  bytes: Uint8Array,
  choosePath: () => string,
): Promise<void> {
  try {
    await writeFile(temporary, bytes, { flush: true })
    // Synchronous, so that no other write can take the chosen path before the rename.
    await retryWhileInUse(async () => renameSync(temporary, choosePath()))
    await flushFolder(dirname(temporary))
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
}
