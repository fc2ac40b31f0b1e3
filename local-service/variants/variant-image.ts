/*
 * Turns recipes into PNG bytes through a drawing function passed in, with files on disk as the
 * lasting cache and a map of pending promises for work in progress. A call picks the scaled
 * recipe, derives the file path from it, then joins pending work or starts a read.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ImageRecipe } from '../images/image-recipe'

/** The recipe of a variant's image, stored under the variant's id. */
export interface VariantImage {
  id: string
  ownerId: string
  projectId: string
  title: string
  recipe: ImageRecipe
}

export type DrawImage = (recipe: ImageRecipe) => Promise<Buffer>

export type ReadVariantImage = (image: VariantImage, width?: number) => Promise<Buffer>

/** Renders each image on first request and caches it on disk. */
export function createVariantImageCache(folder: string, draw: DrawImage): ReadVariantImage {
  const drawing = new Map<string, Promise<Buffer>>()
  const images = join(folder, 'pictures')

  return (image, width) => {
    const recipe = width ? scaledTo(image.recipe, width) : image.recipe
    // Uses the width after scaling, so asking for 2000 on a 1000 wide image shares the full-size
    // file.
    const file = join(images, `${image.id}-${recipe.width}.png`)
    const known = drawing.get(file)
    if (known !== undefined) return known

    // The entry goes away on failure as well, so a later request draws again instead of receiving
    // the old rejection.
    const bytes = readOrDraw(file, recipe).finally(() => drawing.delete(file))
    drawing.set(file, bytes)
    return bytes
  }

  async function readOrDraw(file: string, recipe: ImageRecipe): Promise<Buffer> {
    try {
      return readFileSync(file)
    } catch {
      const bytes = await draw(recipe)
      mkdirSync(images, { recursive: true })
      writeFileSync(file, bytes)
      return bytes
    }
  }
}

function scaledTo(recipe: ImageRecipe, width: number): ImageRecipe {
  const scale = Math.min(1, width / recipe.width)
  return {
    ...recipe,
    width: Math.max(1, Math.round(recipe.width * scale)),
    height: Math.max(1, Math.round(recipe.height * scale)),
  }
}
