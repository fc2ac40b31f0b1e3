/*
 * Splits a layer document's source into a background and the texts lying on it, by drawing from
 * its recipe instead of analysing pixels. Without a recipe the source passes through, and an
 * unedited drawing yields its layers directly. For an edited one, keepEdits compares a fresh
 * drawing with the source, box by box, and covers each unchanged text with the same area of the
 * clean background.
 */
import { PNG } from 'pngjs'
import type { PictureRecipe } from '../picture'
import { drawPicture, pictureLayers } from '../pictures/draw-picture'
import type { DrawnText } from '../pictures/place-text'
import { renderSvg } from '../pictures/render-svg'
import type { LayerDocumentRecord } from './layer-document'

export interface RecognisedLayers {
  background: Buffer
  texts: DrawnText[]
}

/** What the picture is made of; one that the service did not draw is all background. */
export async function recogniseLayers(
  { recipe, sourceIsEdited }: LayerDocumentRecord,
  source: Buffer,
): Promise<RecognisedLayers> {
  if (!recipe) return { background: source, texts: [] }
  const layers = await pictureLayers(recipe)
  return sourceIsEdited ? keepEdits(recipe, layers, source) : layers
}

/** Only texts that nobody painted on are lifted out of an edited picture. */
async function keepEdits(
  recipe: PictureRecipe,
  { background, texts }: RecognisedLayers,
  source: Buffer,
): Promise<RecognisedLayers> {
  // The recipe must draw exactly the same picture again: any difference inside a box counts as an
  // edit and leaves that text in the background.
  const drawn = PNG.sync.read(await drawPicture(recipe))
  const edited = PNG.sync.read(source)
  const untouched = texts.filter((text) => isSame(drawn, edited, text))
  const size = `width="${recipe.width}" height="${recipe.height}"`
  // Each patch has a viewBox equal to its own position and size, so the clean background shows
  // through unscaled and in place.
  const patches = untouched.map(
    ({ x, y, width, height }) =>
      `<svg x="${x}" y="${y}" width="${width}" height="${height}" viewBox="${x} ${y} ${width} ${height}"><use href="#clean"/></svg>`,
  )
  return {
    background: await renderSvg(
      recipe,
      `<defs><image id="clean" ${size} href="${dataUrl(background)}"/></defs><image ${size} href="${dataUrl(source)}"/>${patches.join('')}`,
    ),
    texts: untouched,
  }
}

/**
 * Compares row by row at four bytes a pixel. A box at x 10.4 that is 20 wide covers columns 10 to
 * 30, so `left` is 40 and `right`, which is exclusive, is 124.
 */
function isSame(a: PNG, b: PNG, box: DrawnText): boolean {
  const left = Math.max(0, Math.floor(box.x)) * 4
  const right = Math.min(a.width, Math.ceil(box.x + box.width)) * 4
  const bottom = Math.min(a.height, Math.ceil(box.y + box.height))
  for (let row = Math.max(0, Math.floor(box.y)); row < bottom; row++) {
    const start = row * a.width * 4
    const of = (picture: PNG) => picture.data.subarray(start + left, start + right)
    if (!of(a).equals(of(b))) return false
  }
  return true
}

function dataUrl(png: Buffer): string {
  return `data:image/png;base64,${png.toString('base64')}`
}
