import { hasWindow } from '../../document/records/has-window'
import type { FaceData } from '../face'
import { BUILT_IN_FONT_SOURCES, readPackageFile } from './built-in-font-files'

/** Loads a built-in font file: from the page's origin, or from disk in Node. */
export async function fetchBundledFont(path: string): Promise<FaceData> {
  if (hasWindow || typeof process === 'undefined') {
    const response = await fetch(path)
    if (!response.ok) throw new Error(`GET ${path} failed with status ${response.status}`)
    return new Uint8Array(await response.arrayBuffer())
  }
  const source = BUILT_IN_FONT_SOURCES[path]
  if (!source) throw new Error(`${path} is not a built-in font file`)
  return readPackageFile(source)
}
