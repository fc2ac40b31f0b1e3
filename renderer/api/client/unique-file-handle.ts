/** Creates a file in the directory, numbering the name so that nothing is overwritten. */
export async function uniqueFileHandle(
  directory: FileSystemDirectoryHandle,
  name?: string,
): Promise<FileSystemFileHandle> {
  const clean = sanitizeFileName(name)
  const dot = clean.lastIndexOf('.')
  const base = dot > 0 ? clean.slice(0, dot) : clean
  const extension = dot > 0 ? clean.slice(dot) : ''
  for (let n = 0; n < 1000; n++) {
    const candidate = n === 0 ? clean : `${base}-${n}${extension}`
    const taken = await directory.getFileHandle(candidate).then(
      () => true,
      () => false,
    )
    if (!taken) return directory.getFileHandle(candidate, { create: true })
  }
  return directory.getFileHandle(`${base}-${Date.now()}${extension}`, { create: true })
}

/** Makes a file name valid on every platform. */
export function sanitizeFileName(name = 'orvanta-image.png'): string {
  const clean = name
    // biome-ignore lint/suspicious/noControlCharactersInRegex: removing them is the point
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, '-')
    .replace(/\s+/g, ' ')
    .trim()
  return clean || 'orvanta-image.png'
}
