import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { rename, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { flushFolder, flushFolderSync } from './flush-folder'

/** On Windows a rename fails for as long as a virus scanner or an indexer holds either file. */
const RENAME_RETRY_DELAYS_MS = [10, 20, 40, 80, 160, 320]

// Both functions write a temporary file and rename it, so a crash never leaves a partial file. They
// flush the file before the rename and the folder after it: otherwise a power failure can leave an
// empty file, or none.

/** Writes the host's own state: creates the folder and makes the file private to the user. */
export function writeStoreFile(filePath: string, text: string): void {
  mkdirSync(dirname(filePath), { recursive: true, mode: 0o700 })
  const temporary = `${filePath}.tmp`
  writeFileSync(temporary, text, { mode: 0o600, flush: true })
  renameWithRetrySync(temporary, filePath)
  flushFolderSync(dirname(filePath))
}

export async function writeFileAtomic(filePath: string, bytes: Uint8Array): Promise<void> {
  const temporary = `${filePath}.tmp`
  try {
    await writeFile(temporary, bytes, { flush: true })
    await renameWithRetry(temporary, filePath)
    await flushFolder(dirname(filePath))
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
}

function renameWithRetrySync(from: string, to: string): void {
  for (const delayMs of RENAME_RETRY_DELAYS_MS) {
    try {
      renameSync(from, to)
      return
    } catch (error) {
      if (!isFileInUse(error)) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, delayMs)
    }
  }
  renameSync(from, to)
}

async function renameWithRetry(from: string, to: string): Promise<void> {
  for (const delayMs of RENAME_RETRY_DELAYS_MS) {
    try {
      return await rename(from, to)
    } catch (error) {
      if (!isFileInUse(error)) throw error
      await delay(delayMs)
    }
  }
  await rename(from, to)
}

function isFileInUse(error: unknown): boolean {
  const { code } = error as NodeJS.ErrnoException
  return code === 'EPERM' || code === 'EBUSY'
}
