import { hasWindow } from '../document/records/has-window'
import { weightFromStyleName } from '../document/text/font-style-name'
import { type FaceData, toArrayBuffer } from './face'

/** Adds the face to `document.fonts`, so that CSS and 2D canvases can use it too. */
export function registerFontInBrowser(family: string, style: string, data: FaceData): void {
  if (!hasWindow) return
  addFontFace(family, style, data).catch(() => {
    console.warn(`Failed to load font "${family}" (${style})`)
  })
}

async function addFontFace(family: string, style: string, data: FaceData): Promise<void> {
  const face = new FontFace(family, toArrayBuffer(data), {
    weight: String(weightFromStyleName(style)),
    style: /italic/i.test(style) ? 'italic' : 'normal',
  })
  // A face made from bytes is usable at once; `load` only reports a failure.
  document.fonts.add(face)
  await face.load()
}
