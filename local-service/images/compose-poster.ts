/*
 * Turns a recipe into SVG artwork and positioned texts, both in final image pixels. The poster's
 * composer works in a frame normalized to a short side of 864, so layouts can use fixed distances.
 * The result is then scaled back: the artwork by an SVG group, the texts one by one through
 * placeText, which needs the scale to measure them.
 */
import type { ImageRecipe, PosterName } from './image-recipe'
import { PERSIMMON_DEFS } from './persimmons'
import { type DrawnText, placeText } from './place-text'
import type { ComposePoster } from './poster'
import { composeMidAutumnNight } from './posters/mid-autumn-night'
import { composePersimmonCover } from './posters/persimmon-cover'
import { composePersimmonDrying } from './posters/persimmon-drying'
import { composePersimmonGiftBox } from './posters/persimmon-gift-box'

const COMPOSERS: Record<PosterName, ComposePoster> = {
  'mid-autumn-night': composeMidAutumnNight,
  'persimmon-cover': composePersimmonCover,
  'persimmon-drying': composePersimmonDrying,
  'persimmon-gift-box': composePersimmonGiftBox,
}
const SHORT_SIDE = 864
const MAX_HEADLINE_LENGTH = 60

export interface ComposedImage {
  /** SVG elements in the image's pixel coordinates. */
  artwork: string
  texts: DrawnText[]
}

export function composeImage(recipe: ImageRecipe): ComposedImage {
  // A 640x360 image gives a scale of about 0.417 and a 1536x864 frame.
  const scale = Math.min(recipe.width, recipe.height) / SHORT_SIDE
  const frame = { width: recipe.width / scale, height: recipe.height / scale }
  const poster = COMPOSERS[recipe.poster](frame, printableHeadline(recipe.headline), recipe.version)
  return {
    artwork: `${PERSIMMON_DEFS}<g transform="scale(${scale})">${poster.artwork}</g>`,
    texts: poster.texts.map((text) => placeText(text, scale)),
  }
}

/** Removes characters that the fonts cannot render. */
function printableHeadline(headline: string): string {
  // Removed characters become spaces first, so words on either side stay apart and the next step
  // merges the gaps. A headline of nothing but emoji ends up empty, which selects the poster's
  // default.
  return headline
    .replace(/\p{Extended_Pictographic}|\p{C}|\uFE0F/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, MAX_HEADLINE_LENGTH)
}
