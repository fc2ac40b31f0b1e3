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
  // The constructor validates the whole file, 0.2 s for a Chinese face, and drawing doesn't need it.
  await new Promise((resolve) => requestIdleCallback(resolve))
  const face = new FontFace(family, toArrayBuffer(data), {
    weight: String(weightFromStyleName(style)),
    style: /italic/i.test(style) ? 'italic' : 'normal',
  })
  document.fonts.add(await face.load())
}
