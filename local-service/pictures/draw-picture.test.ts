/*
 * Checks that a finished poster and its reported layers agree. Each poster is drawn whole and
 * without texts, and every pixel that differs must lie in a text's box. The outermost such pixels
 * then show whether each box fits its text closely.
 */
import { PNG } from 'pngjs'
import { expect, it } from 'vitest'
import type { PictureRecipe, PosterName } from '../picture'
import { drawPicture, pictureLayers } from './draw-picture'

/**
 * A type cannot be listed at run time, so a new poster must be added here to be tested.
 */
const POSTERS: PosterName[] = [
  'mid-autumn-night',
  'persimmon-cover',
  'persimmon-drying',
  'persimmon-gift-box',
]

it.each(POSTERS)(
  'draws %s in the asked size, with its texts where the layers say',
  async (poster) => {
    // By the rule of shapeOf, the first size is tall (576 exceeds 432 × 1.15) and the second wide.
    for (const size of [
      { width: 432, height: 576 },
      { width: 640, height: 360 },
    ]) {
      const recipe: PictureRecipe = {
        poster,
        ...size,
        headline: '山野春茶，回到清明前',
        version: 2,
      }
      const whole = PNG.sync.read(await drawPicture(recipe))
      const { background, texts } = await pictureLayers(recipe)
      const bare = PNG.sync.read(background)
      expect(whole).toMatchObject(size)
      expect(texts.map((text) => text.content).join('')).toContain('山野春茶，')

      // Starts inverted, so that the first changed pixel sets both edges.
      const changed = texts.map(() => ({ left: size.width, right: 0 }))
      // Each step is one pixel of four bytes. At width 432, index 1732 is pixel 433, which is x 1,
      // y 1.
      for (let index = 0; index < whole.data.length; index += 4) {
        if (whole.data.readUInt32BE(index) === bare.data.readUInt32BE(index)) continue
        const x = (index / 4) % size.width
        const y = Math.floor(index / 4 / size.width)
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
        // Characters have at most half an em of air at their sides.
        expect(changed[index]!.left - text.x).toBeLessThan(text.size / 2)
        // A line may end in a full-width comma, whose ink sits at the left of its em, so this side
        // allows a whole em.
        expect(text.x + text.width - changed[index]!.right).toBeLessThan(text.size)
      }
    }
  },
)
