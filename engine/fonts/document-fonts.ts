import { hasWindow } from '../document/records/has-window'
import { weightFromStyleName } from '../document/text/font-style-name'
import type { FaceData } from './face'

/** Adds the face to `document.fonts`, so that CSS and 2D canvases can use it too. */
export function registerFontInBrowser(family: string, style: string, data: FaceData): void {
  if (!hasWindow) return
  addFontFace(family, style, data).catch(() => {
    console.warn(`Failed to load font "${family}" (${style})`)
  })
}

async function addFontFace(family: string, style: string, data: FaceData): Promise<void> {
  // Font bytes never live in a SharedArrayBuffer, which is all that the cast rules out.
  const face = new FontFace(family, data as Uint8Array<ArrayBuffer>, {
    weight: String(weightFromStyleName(style)),
    style: /italic/i.test(style) ? 'italic' : 'normal',
  })
  document.fonts.add(await face.load())
}
