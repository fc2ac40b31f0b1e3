import { type FontFace, fontFace } from '../fonts/font-faces'
import type { PictureRecipe } from '../picture'
import { composePicture } from './compose-poster'
import { type DrawnText, textElement } from './place-text'
import { renderSvg } from './render-svg'

export interface PictureLayers {
  /** The poster without its texts, as PNG. */
  background: Buffer
  texts: DrawnText[]
}

/** The finished poster as PNG; version 1 wears the colours that it was designed in. */
export function drawPicture(recipe: PictureRecipe): Promise<Buffer> {
  const { elements, faces } = pictureElements(recipe)
  return renderSvg(recipe, elements, faces)
}

/** The poster as SVG elements, for a drawing that holds it. */
export function pictureElements(recipe: PictureRecipe): { elements: string; faces: FontFace[] } {
  const { artwork, texts } = composePicture(recipe)
  return {
    elements: artwork + texts.map(textElement).join(''),
    faces: texts.map((text) => fontFace(text.family, text.weight)),
  }
}

export async function pictureLayers(recipe: PictureRecipe): Promise<PictureLayers> {
  const { artwork, texts } = composePicture(recipe)
  return { background: await renderSvg(recipe, artwork), texts }
}
