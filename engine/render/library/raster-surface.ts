import type { ImageInfo, Surface } from 'canvaskit-wasm'
import { deleteAfter } from './deletion'
import type { GraphicsLibrary } from './graphics-library'

const BYTES_PER_PIXEL = 4
/** The library's allocator takes a 32-bit size; a larger one would wrap around. */
const MAX_BUFFER_BYTES = 2 ** 31 - 1

/** 8-bit RGBA in sRGB. */
export function rgbaImageInfo(
  library: GraphicsLibrary,
  width: number,
  height: number,
  alphaType: 'Premul' | 'Unpremul',
): ImageInfo {
  return {
    width,
    height,
    colorType: library.ColorType.RGBA_8888,
    alphaType: library.AlphaType[alphaType],
    colorSpace: library.ColorSpace.SRGB,
  }
}

/** Runs `use` with a transparent offscreen surface and frees it; null when there is no memory for it. */
export function withRasterSurface<R>(
  library: GraphicsLibrary,
  width: number,
  height: number,
  use: (surface: Surface) => R,
): R | null {
  const rowBytes = width * BYTES_PER_PIXEL
  if (rowBytes * height > MAX_BUFFER_BYTES) return null
  const pixels = library.Malloc(Uint8Array, rowBytes * height)
  try {
    // A failed allocation returns the null pointer.
    if (pixels.byteOffset === 0) return null
    const info = rgbaImageInfo(library, width, height, 'Premul')
    const surface = library.MakeRasterDirectSurface(info, pixels, rowBytes)
    if (!surface) return null
    return deleteAfter(surface, () => {
      surface.getCanvas().clear(library.TRANSPARENT)
      return use(surface)
    })
  } finally {
    library.Free(pixels)
  }
}

/** The surface's pixels, or a rectangle of them, as unpremultiplied RGBA. */
export function readRgbaPixels(
  library: GraphicsLibrary,
  surface: Surface,
  { x, y, width, height } = { x: 0, y: 0, width: surface.width(), height: surface.height() },
): Uint8Array | null {
  const pixels = surface
    .getCanvas()
    .readPixels(x, y, rgbaImageInfo(library, width, height, 'Unpremul'))
  return pixels instanceof Uint8Array ? pixels : null
}
