import { type FontFace, fontFace } from '../fonts/font-faces'
import { composeImage } from './compose-poster'
import type { ImageRecipe } from './image-recipe'
import { type DrawnText, textElement } from './place-text'
import { renderSvg } from './render-svg'

export interface ImageLayers {
  /** The poster without its texts, as PNG. */
  background: Buffer
  texts: DrawnText[]
}

/** Renders the poster as a PNG. */
export function drawImage(recipe: ImageRecipe): Promise<Buffer> {
  const { elements, faces } = imageElements(recipe)
  return renderSvg(recipe, elements, faces)
}

/** The poster as SVG elements, for embedding in another drawing. */
export function imageElements(recipe: ImageRecipe): { elements: string; faces: FontFace[] } {
  const { artwork, texts } = composeImage(recipe)
  return {
    elements: artwork + texts.map(textElement).join(''),
    faces: texts.map((text) => fontFace(text.family, text.weight)),
  }
}

export async function imageLayers(recipe: ImageRecipe): Promise<ImageLayers> {
  const { artwork, texts } = composeImage(recipe)
  return { background: await renderSvg(recipe, artwork), texts }
}
