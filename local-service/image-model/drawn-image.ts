import type { ImageRecipe } from '../images/image-recipe'

/** The recipe of an image that the image model drew, for when a client sends the image back. */
export interface DrawnImage {
  /** The SHA-256 of the image file. */
  id: string
  recipe: ImageRecipe
}
