/*
 * Separates the texts of an image from its background without image analysis, since the recipe
 * already determines which texts were drawn and where. An unedited image gets its drawn layers as
 * they are. An edited one goes through keepEdits, where a text whose box was changed stays part of
 * the background and gets no layer of its own.
 */
import { PNG } from 'pngjs'
import { drawImage, imageLayers } from '../images/draw-image'
import type { ImageRecipe } from '../images/image-recipe'
import type { DrawnText } from '../images/place-text'
import { renderSvg } from '../images/render-svg'
import type { LayerDocumentRecord } from './layer-document'

export interface RecognizedLayers {
  background: Buffer
  texts: DrawnText[]
}

/** Splits an image into background and texts. An uploaded image is all background. */
export async function recognizeLayers(
  { recipe, sourceIsEdited }: LayerDocumentRecord,
  source: Buffer,
): Promise<RecognizedLayers> {
  if (!recipe) return { background: source, texts: [] }
  const layers = await imageLayers(recipe)
  return sourceIsEdited ? keepEdits(recipe, layers, source) : layers
}

/** Extracts only the texts that were not painted over. */
async function keepEdits(
  recipe: ImageRecipe,
  { background, texts }: RecognizedLayers,
  source: Buffer,
): Promise<RecognizedLayers> {
  // Both are decoded first, because equal regions cannot be found by comparing compressed files.
  const drawn = PNG.sync.read(await drawImage(recipe))
  const edited = PNG.sync.read(source)
  const untouched = texts.filter((text) => isSameRegion(drawn, edited, text))
  const size = `width="${recipe.width}" height="${recipe.height}"`
  const patches = untouched.map(
    ({ x, y, width, height }) =>
      `<svg x="${x}" y="${y}" width="${width}" height="${height}" viewBox="${x} ${y} ${width} ${height}"><use href="#clean"/></svg>`,
  )
  // The order matters: the edited source is painted first and the patches cover its untouched
  // texts. The clean image sits in the definitions, so it appears only through the patches.
  return {
    background: await renderSvg(
      recipe,
      `<defs><image id="clean" ${size} href="${dataUrl(background)}"/></defs><image ${size} href="${dataUrl(source)}"/>${patches.join('')}`,
    ),
    texts: untouched,
  }
}

/**
 * Fractional boxes are widened to whole pixels and clipped to the image: x -3.5 with width 20
 * gives `left` 0 and `right` 68. Row offsets come from `a`, so `b` must be equally wide.
 */
function isSameRegion(a: PNG, b: PNG, box: DrawnText): boolean {
  const left = Math.max(0, Math.floor(box.x)) * 4
  const right = Math.min(a.width, Math.ceil(box.x + box.width)) * 4
  const bottom = Math.min(a.height, Math.ceil(box.y + box.height))
  for (let row = Math.max(0, Math.floor(box.y)); row < bottom; row++) {
    const start = row * a.width * 4
    const of = (image: PNG) => image.data.subarray(start + left, start + right)
    if (!of(a).equals(of(b))) return false
  }
  return true
}

function dataUrl(png: Buffer): string {
  return `data:image/png;base64,${png.toString('base64')}`
}
