import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { rename, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'

// Both write to a temporary file and rename it, so that a crash never leaves a partial file.

/** For the host's own state: creates the folder and makes the file private to the user. */
export function writeStoreFile(filePath: string, text: string): void {
  mkdirSync(dirname(filePath), { recursive: true, mode: 0o700 })
  const temporary = `${filePath}.tmp`
  writeFileSync(temporary, text, { mode: 0o600 })
  renameSync(temporary, filePath)
}

export async function writeFileAtomic(filePath: string, bytes: Uint8Array): Promise<void> {
  const temporary = `${filePath}.tmp`
  try {
    await writeFile(temporary, bytes)
    await rename(temporary, filePath)
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
}
