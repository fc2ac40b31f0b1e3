/*
 * Produces PNG bytes for a picture at full size or at a smaller width. Finished drawings live in
 * files named by id and final width, and the map holds only work still running, so simultaneous
 * requests for one file share a single drawing.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { PictureRecipe } from '../picture'

/** What a delivered image is drawn from; its id is that of the variant. */
export interface VariantPicture {
  id: string
  ownerId: string
  projectId: string
  title: string
  recipe: PictureRecipe
}

export type DrawPicture = (recipe: PictureRecipe) => Promise<Buffer>

export type ReadVariantPicture = (picture: VariantPicture, width?: number) => Promise<Buffer>

/** Draws each picture when it is first asked for and keeps its bytes in a file. */
export function keepDrawnPictures(folder: string, draw: DrawPicture): ReadVariantPicture {
  const drawing = new Map<string, Promise<Buffer>>()
  const pictures = join(folder, 'pictures')

  return (picture, width) => {
    const recipe = width ? scaledTo(picture.recipe, width) : picture.recipe
    const file = join(pictures, `${picture.id}-${recipe.width}.png`)
    const known = drawing.get(file)
    if (known) return known

    const bytes = readOrDraw(file, recipe).finally(() => drawing.delete(file))
    // Set before any await can hand over control; the cleanup above runs later as a microtask, so
    // it cannot precede this line.
    drawing.set(file, bytes)
    return bytes
  }

  async function readOrDraw(file: string, recipe: PictureRecipe): Promise<Buffer> {
    try {
      return readFileSync(file)
    } catch {
      const bytes = await draw(recipe)
      mkdirSync(pictures, { recursive: true })
      writeFileSync(file, bytes)
      return bytes
    }
  }
}

function scaledTo(recipe: PictureRecipe, width: number): PictureRecipe {
  // Capped at 1, so pictures only shrink. A 1000 by 1500 recipe at width 300 gives scale 0.3 and
  // 300 by 450; at width 2000 it stays unchanged. Both sides are kept at 1 or more.
  const scale = Math.min(1, width / recipe.width)
  return {
    ...recipe,
    width: Math.max(1, Math.round(recipe.width * scale)),
    height: Math.max(1, Math.round(recipe.height * scale)),
  }
}
