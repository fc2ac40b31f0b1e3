import type { ImageFilter, MaskFilter } from 'canvaskit-wasm'
import type { Color } from '../../document/records/color'
import { deleteAll } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'

/** Filters by their parameters. They belong to the cache; callers must not delete them. */
export interface FilterCaches {
  readonly graphicsLibrary: GraphicsLibrary
  readonly imageFilterCache: Map<string, ImageFilter | null>
  readonly maskFilterCache: Map<number, MaskFilter | null>
}

export function createFilterCaches(graphicsLibrary: GraphicsLibrary): FilterCaches {
  return { graphicsLibrary, imageFilterCache: new Map(), maskFilterCache: new Map() }
}

/** The library returns null for a filter that would do nothing, such as a blur of sigma 0. */
function cachedFilter<Key, Filter>(
  cache: Map<Key, Filter | null>,
  key: Key,
  make: () => Filter,
): Filter | null {
  if (!cache.has(key)) cache.set(key, make())
  return cache.get(key) ?? null
}

/** A filter that draws only the shadow, not its source. */
export function getCachedDropShadow(
  { graphicsLibrary: library, imageFilterCache }: FilterCaches,
  dx: number,
  dy: number,
  sigma: number,
  { r, g, b, a }: Color,
): ImageFilter | null {
  return cachedFilter(imageFilterCache, `ds:${[dx, dy, sigma, r, g, b, a]}`, () =>
    library.ImageFilter.MakeDropShadowOnly(dx, dy, sigma, sigma, library.Color4f(r, g, b, a), null),
  )
}

/** A blur that repeats the edge pixels beyond its input. */
export function getCachedBlur(
  { graphicsLibrary: library, imageFilterCache }: FilterCaches,
  sigma: number,
): ImageFilter | null {
  return cachedFilter(imageFilterCache, `blur:${sigma}`, () =>
    library.ImageFilter.MakeBlur(sigma, sigma, library.TileMode.Clamp, null),
  )
}

/** A blur that treats everything beyond its input as transparent. */
export function getCachedDecalBlur(
  { graphicsLibrary: library, imageFilterCache }: FilterCaches,
  sigma: number,
): ImageFilter | null {
  return cachedFilter(imageFilterCache, `dblur:${sigma}`, () =>
    library.ImageFilter.MakeBlur(sigma, sigma, library.TileMode.Decal, null),
  )
}

export function getCachedMaskBlur(
  { graphicsLibrary: library, maskFilterCache }: FilterCaches,
  sigma: number,
): MaskFilter | null {
  return cachedFilter(maskFilterCache, sigma, () =>
    library.MaskFilter.MakeBlur(library.BlurStyle.Normal, sigma, true),
  )
}

export function clearFilterCaches({ imageFilterCache, maskFilterCache }: FilterCaches): void {
  for (const cache of [imageFilterCache, maskFilterCache]) {
    deleteAll(cache.values())
    cache.clear()
  }
}
