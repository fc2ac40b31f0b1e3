import type { BoundsRect, Size } from '../../engine/document/records/point'
import { createRaster, releaseRaster } from './raster'

/** Encodes the pixels as they are now. Unlike `toDataURL`, this doesn't block the page. */
export function encodePng(canvas: HTMLCanvasElement): Promise<Blob> {
  // The browser encodes only in the idle time after a frame, or once it has waited for up to 7 s.
  // With reduced motion, nothing else may cause frames.
  let frame = requestAnimationFrame(function requestNext() {
    frame = requestAnimationFrame(requestNext)
  })
  return new Promise<Blob>((resolve, reject) => {
    canvas.toBlob((png) => (png ? resolve(png) : reject(new Error('图片编码失败，请重试。'))))
  }).finally(() => cancelAnimationFrame(frame))
}

/** Encodes a part of an image, scaled to `size`. Null when no raster can be made. */
export async function cropToPng(
  image: CanvasImageSource,
  { x, y, width, height }: BoundsRect,
  size: Size,
): Promise<Blob | null> {
  const raster = createRaster(size)
  if (!raster) return null
  raster.drawImage(image, x, y, width, height, 0, 0, size.width, size.height)
  return encodePng(raster.canvas).finally(() => releaseRaster(raster))
}
