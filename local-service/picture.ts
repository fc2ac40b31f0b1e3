/** What a drawn picture was made of; drawing it again gives the same bytes. */
export interface PictureRecipe {
  poster: PosterName
  width: number
  height: number
  /** Words of the brief that take the place of the poster's headline; empty keeps the poster's own. */
  headline: string
  /** Shifts the colours, so that versions differ visibly. */
  version: number
}

export type PosterName =
  'mid-autumn-night' | 'persimmon-cover' | 'persimmon-drying' | 'persimmon-gift-box'

/** A picture that a layer document can be made from. */
export interface SourcePicture {
  bytes: Buffer
  mimeType: string
  projectId: string | null
  /** What the layer editor shows beside the project's name. */
  name?: string
  /** Known for the pictures that the service drew itself. */
  recipe?: PictureRecipe
}

/** Another user's picture counts as missing. */
export type FindPicture = (
  ownerId: string,
  kind: 'variant' | 'asset',
  id: string,
) => SourcePicture | undefined | Promise<SourcePicture | undefined>
