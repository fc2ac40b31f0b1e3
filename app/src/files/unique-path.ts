import { existsSync } from 'node:fs'
import { join, parse } from 'node:path'
import { safeFileName } from './safe-file-name'

/** The first free path in the folder: "a.png", then "a-1.png", "a-2.png" and so on. */
export function uniquePathInDirectory(folder: string, name: string): string {
  const { name: stem, ext, base } = parse(safeFileName(name, 'orvanta-image.png'))
  let path = join(folder, base)
  for (let n = 1; existsSync(path); n++) path = join(folder, `${stem}-${n}${ext}`)
  return path
}
