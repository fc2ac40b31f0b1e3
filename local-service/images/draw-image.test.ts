/*
 * Renders each poster in a tall and a wide size, once whole and once without its texts, and
 * compares the two pixel by pixel. Differing pixels must come from text, so each has to fall
 * inside a reported text box. The extent of those pixels then shows whether the box is also tight
 * enough horizontally.
 */
import { PNG } from 'pngjs'
import { expect, it } from 'vitest'
import { drawImage, imageLayers } from './draw-image'
import type { ImageRecipe, PosterName } from './image-recipe'

const POSTERS: PosterName[] = [
  'mid-autumn-night',
  'persimmon-cover',
  'persimmon-drying',
  'persimmon-gift-box',
]

it.each(POSTERS)(
  'renders %s at the requested size, with texts inside their reported bounds',
  async (poster) => {
    for (const size of [
      { width: 432, height: 576 },
      { width: 640, height: 360 },
    ]) {
      const recipe: ImageRecipe = {
        poster,
        ...size,
        headline: '山野春茶，回到清明前',
        version: 2,
      }
      const whole = PNG.sync.read(await drawImage(recipe))
      const { background, texts } = await imageLayers(recipe)
      const bare = PNG.sync.read(background)
      expect(whole).toMatchObject(size)
      expect(texts.map((text) => text.content).join('')).toContain('山野春茶，')

      // The extents start inverted, so the first pixel found for a text sets both ends.
      const changed = texts.map(() => ({ left: size.width, right: 0 }))
      for (let index = 0; index < whole.data.length; index += 4) {
        // Reads the four RGBA bytes as one number, so a change in any channel counts.
        if (whole.data.readUInt32BE(index) === bare.data.readUInt32BE(index)) continue
        const x = (index / 4) % size.width
        const y = Math.floor(index / 4 / size.width)
        // The horizontal bounds allow an extra pixel for antialiased edges.
        const owner = texts.findIndex(
          (text) =>
            x >= Math.floor(text.x) - 1 &&
            x <= text.x + text.width + 1 &&
            y >= Math.floor(text.y) &&
            y <= text.y + text.height,
        )
        expect(owner, `pixel ${x}, ${y} belongs to a text`).toBeGreaterThanOrEqual(0)
        changed[owner]!.left = Math.min(changed[owner]!.left, x)
        changed[owner]!.right = Math.max(changed[owner]!.right, x)
      }
      for (const [index, text] of texts.entries()) {
        // Side bearings are at most half an em.
        expect(changed[index]!.left - text.x).toBeLessThan(text.size / 2)
        // The right side gets a whole em of tolerance, because a closing full-width punctuation
        // mark can leave much of its advance blank.
        expect(text.x + text.width - changed[index]!.right).toBeLessThan(text.size)
      }
    }
  },
)
