import { hasWindow } from '../../document/records/has-window'

export type RasterFormat = 'PNG' | 'JPG' | 'WEBP'

/** Encodes unpremultiplied RGBA as JPEG or WebP with the page's 2D canvas. `quality` is 0 to 100. */
export function encodeRasterFallback(
  pixels: Uint8Array,
  width: number,
  height: number,
  format: RasterFormat,
  quality: number,
): Uint8Array | null {
  if (!hasWindow) return null
  try {
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    const context = canvas.getContext('2d')
    if (!context) return null
    context.putImageData(new ImageData(new Uint8ClampedArray(pixels), width, height), 0, 0)
    const type = format === 'JPG' ? 'image/jpeg' : 'image/webp'
    const url = canvas.toDataURL(type, quality / 100)
    // toDataURL falls back to PNG for a type that it cannot encode.
    const payload = url.startsWith(`data:${type}`) && url.slice(url.indexOf(',') + 1)
    return payload ? Uint8Array.from(atob(payload), (character) => character.charCodeAt(0)) : null
  } catch (error) {
    console.warn('Raster encode fallback failed:', error)
    return null
  }
}
