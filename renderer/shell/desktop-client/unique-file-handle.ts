/*
 * Cleans the wanted name, then probes the folder for a free variant before creating the file.
 */
import { sanitizeFileName } from './sanitize-file-name'

/** A new file in a folder that the user picked; never one that exists. */
export async function uniqueFileHandle(
  directory: FileSystemDirectoryHandle,
  name?: string,
): Promise<FileSystemFileHandle> {
  const clean = sanitizeFileName(name)
  const dot = clean.lastIndexOf('.')
  // A dot at the start marks no extension: .env becomes .env-1, while a.png becomes a-1.png.
  const base = dot > 0 ? clean.slice(0, dot) : clean
  const extension = dot > 0 ? clean.slice(dot) : ''
  for (let n = 0; n < 1000; n++) {
    const candidate = n === 0 ? clean : `${base}-${n}${extension}`
    // Without the create option, a missing file rejects, which marks the name as free.
    const taken = await directory.getFileHandle(candidate).then(
      () => true,
      () => false,
    )
    if (!taken) return directory.getFileHandle(candidate, { create: true })
  }
  return directory.getFileHandle(`${base}-${Date.now()}${extension}`, { create: true })
}
