import type { Image } from 'canvaskit-wasm'
import { deleteAfter, deleteAll } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'

export interface ImageCache {
  readonly graphicsLibrary: GraphicsLibrary
  /** Decoded images by content hash. They belong to the cache. */
  readonly imageCache: Map<string, Image>
  /** Files that failed to decode, so that they are not tried again in every frame. */
  readonly undecodable: WeakSet<Uint8Array>
}

export function createImageCache(graphicsLibrary: GraphicsLibrary): ImageCache {
  return { graphicsLibrary, imageCache: new Map(), undecodable: new WeakSet() }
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
  const decoded = cache.graphicsLibrary.MakeImageFromEncoded(bytes)
  if (!decoded) {
    cache.undecodable.add(bytes)
    return null
  }
  const image = deleteAfter(decoded, () => decoded.makeCopyWithDefaultMipmaps())
  cache.imageCache.set(hash, image)
  return image
}

/**
 * Decodes the whole image, which takes time. `getDecodedImage` reads only the header: an image that
 * is damaged after it draws as nothing, or only in part.
 */
export function canDecodeImage(library: GraphicsLibrary, bytes: Uint8Array): boolean {
  const image = library.MakeAnimatedImageFromEncoded(bytes)
  image?.delete()
  return Boolean(image)
}

/** Deletes the decoded images that the store doesn't hold. */
export function pruneImageCache(
  { imageCache }: ImageCache,
  store: ReadonlyMap<string, Uint8Array>,
): void {
  for (const [hash, image] of imageCache) {
    if (store.has(hash)) continue
    image.delete()
    imageCache.delete(hash)
  }
}

export function clearImageCache({ imageCache }: ImageCache): void {
  deleteAll(imageCache.values())
  imageCache.clear()
}
