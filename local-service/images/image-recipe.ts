/** The inputs of a rendered image. The same recipe always renders the same bytes. */
export interface ImageRecipe {
  poster: PosterName
  width: number
  height: number
  /** Replaces the poster's default headline unless empty. */
  headline: string
  /** Shifts the colors, so that versions differ visibly. */
  version: number
}

export type PosterName =
  'mid-autumn-night' | 'persimmon-cover' | 'persimmon-drying' | 'persimmon-gift-box'

/** An image that a layer document can be made from. */
export interface SourceImage {
  bytes: Buffer
  mimeType: string
  projectId: string | null
  /** What the layer editor shows beside the project's name. */
  name?: string
  /** Set for images that the service rendered itself. */
  recipe?: ImageRecipe
}

/** Returns undefined for another user's image. */
export type FindSourceImage = (
  ownerId: string,
  kind: 'variant' | 'asset',
  id: string,
) => SourceImage | undefined | Promise<SourceImage | undefined>
