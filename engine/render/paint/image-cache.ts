import type { Image } from 'canvaskit-wasm'
import { deleteAfter, deleteAll } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { readRgbaPixels, withRasterSurface } from '../library/raster-surface'
import { decodeImage } from './decode-image'

export interface ImageCache {
  readonly graphicsLibrary: GraphicsLibrary
  /** Decoded images by content hash. They belong to the cache. */
  readonly imageCache: Map<string, Image>
  /** Copies of the images that are too large for a texture, by the original. */
  readonly reducedImages: Map<Image, Image>
  /** Files that failed to decode, so that they are not tried again in every frame. */
  readonly undecodable: WeakSet<Uint8Array>
}

export function createImageCache(graphicsLibrary: GraphicsLibrary): ImageCache {
  return {
    graphicsLibrary,
    imageCache: new Map(),
    reducedImages: new Map(),
    undecodable: new WeakSet(),
  }
}

/** Null when the store has no bytes under the hash or they are not an image. */
export function getDecodedImage(
  cache: ImageCache,
  store: ReadonlyMap<string, Uint8Array>,
  hash: string,
): Image | null {
  const cached = cache.imageCache.get(hash)
  if (cached) return cached
  const bytes = store.get(hash)
  if (!bytes || cache.undecodable.has(bytes)) return null
  const decoded = decodeImage(cache.graphicsLibrary, bytes)
  if (!decoded) {
    cache.undecodable.add(bytes)
    return null
  }
  const image = deleteAfter(decoded, () => decoded.makeCopyWithDefaultMipmaps())
  cache.imageCache.set(hash, image)
  return image
}

/**
 * The image, or a copy whose sides are at most `maxSide`: the GPU draws nothing of an image that is
 * too large for a texture.
 */
export function fitIntoTexture(cache: ImageCache, image: Image, maxSide: number): Image {
  const scale = maxSide / Math.max(image.width(), image.height())
  if (scale >= 1) return image
  const cached = cache.reducedImages.get(image)
  if (cached) return cached
  const { graphicsLibrary: library } = cache
  const width = Math.max(1, Math.floor(image.width() * scale))
  const height = Math.max(1, Math.floor(image.height() * scale))
  const reduced = withRasterSurface(library, width, height, (surface) => {
    surface
      .getCanvas()
      .drawImageRectOptions(
        image,
        [0, 0, image.width(), image.height()],
        [0, 0, width, height],
        library.FilterMode.Linear,
        library.MipmapMode.Linear,
      )
    const snapshot = surface.makeImageSnapshot()
    return deleteAfter(snapshot, () => snapshot.makeCopyWithDefaultMipmaps())
  })
  if (!reduced) return image
  cache.reducedImages.set(image, reduced)
  return reduced
}

/**
 * False for an image that draws as nothing because of its format or of damage. This decodes the whole
 * image, which takes time; `getDecodedImage` reads only the header.
 */
export function canDecodeImage(library: GraphicsLibrary, bytes: Uint8Array): boolean {
  // This decoder rejects any damage, which tells a transparent image from a broken one.
  const intact = library.MakeAnimatedImageFromEncoded(bytes)
  if (intact) return deleteAfter(intact, () => true)
  // The canvas draws a damaged image as far as it can be read.
  const damaged = library.MakeImageFromEncoded(bytes)
  return damaged !== null && deleteAfter(damaged, () => hasVisiblePixel(library, damaged))
}

function hasVisiblePixel(library: GraphicsLibrary, image: Image): boolean {
  const pixels = withRasterSurface(library, image.width(), image.height(), (surface) => {
    surface.getCanvas().drawImage(image, 0, 0)
    return readRgbaPixels(library, surface)
  })
  return pixels?.some((byte) => byte > 0) ?? false
}

/** What the images take up as textures, their smaller copies for zooming out included. */
export function textureBytes({ imageCache }: ImageCache): number {
  let pixels = 0
  for (const image of imageCache.values()) pixels += image.width() * image.height()
  return Math.ceil((pixels * 4 * 4) / 3)
}

/** Deletes the decoded images that the store doesn't hold. */
export function pruneImageCache(
  { imageCache, reducedImages }: ImageCache,
  store: ReadonlyMap<string, Uint8Array>,
): void {
  for (const [hash, image] of imageCache) {
    if (store.has(hash)) continue
    reducedImages.get(image)?.delete()
    reducedImages.delete(image)
    image.delete()
    imageCache.delete(hash)
  }
}

export function clearImageCache({ imageCache, reducedImages }: ImageCache): void {
  deleteAll(reducedImages.values())
  reducedImages.clear()
  deleteAll(imageCache.values())
  imageCache.clear()
}
