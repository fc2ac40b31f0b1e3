import type { GrDirectContext, Surface, WebGLContextHandle } from 'canvaskit-wasm'
import type { DocumentColorSpace } from '../../document/records/color'
import type { GraphicsLibrary } from '../../render/library/graphics-library'

/** A canvas element's WebGL context, and the library's GPU context over it. */
export interface GpuContext {
  readonly library: GraphicsLibrary
  readonly canvas: HTMLCanvasElement
  readonly handle: WebGLContextHandle
  readonly grContext: GrDirectContext
}

/** The library's default limit. `getResourceCacheLimitBytes` returns undefined. */
const BASE_TEXTURE_CACHE_BYTES = 2 ** 28
/** Room for two images of 8192². */
const MAX_TEXTURE_CACHE_BYTES = 2 ** 30

/** Null when the page has no WebGL. */
export function createGpuContext(
  library: GraphicsLibrary,
  canvas: HTMLCanvasElement,
  preserveDrawingBuffer: boolean,
): GpuContext | null {
  const handle = library.GetWebGLContext(
    canvas,
    preserveDrawingBuffer ? { preserveDrawingBuffer: 1 } : undefined,
  )
  if (!handle) return null
  const grContext = library.MakeWebGLContext(handle)
  if (grContext) return { library, canvas, handle, grContext }
  library.deleteContext(handle)
  return null
}

/**
 * Makes room in the texture cache for a document's images, besides everything else. An image that
 * doesn't fit is uploaded again for every frame, which takes seconds.
 */
export function reserveTextureCache({ grContext }: GpuContext, imageBytes: number): void {
  grContext.setResourceCacheLimitBytes(
    Math.min(BASE_TEXTURE_CACHE_BYTES + imageBytes, MAX_TEXTURE_CACHE_BYTES),
  )
}

export function deleteGpuContext({ library, canvas, handle, grContext }: GpuContext): void {
  grContext.delete()
  library.deleteContext(handle)
  // A page may hold 16 contexts; at the next one the browser kills the oldest, in use or not.
  // A canvas that is still shown keeps its context, because it could never get another.
  if (!canvas.isConnected)
    canvas.getContext('webgl2')?.getExtension('WEBGL_lose_context')?.loseContext()
}

/**
 * A surface over the canvas at its current size: in display-p3 if asked and possible, else sRGB.
 */
export function makeOnScreenSurface(
  { library, canvas, grContext }: GpuContext,
  colorSpace: DocumentColorSpace,
): Surface | null {
  const gl = canvas.getContext('webgl2')
  // Without `drawingBufferColorSpace` the browser would show display-p3 values as sRGB.
  const managedGl = gl && 'drawingBufferColorSpace' in gl ? gl : null
  const makeIn = (space: DocumentColorSpace) => {
    if (managedGl && managedGl.drawingBufferColorSpace !== space)
      managedGl.drawingBufferColorSpace = space
    const librarySpace = space === 'srgb' ? library.ColorSpace.SRGB : library.ColorSpace.DISPLAY_P3
    return library.MakeOnScreenGLSurface(grContext, canvas.width, canvas.height, librarySpace)
  }
  return (colorSpace === 'display-p3' && managedGl && makeIn('display-p3')) || makeIn('srgb')
}
