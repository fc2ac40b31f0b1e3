/*
 * Answers each message with the reply of a single request handler, which keeps the source pixels
 * between messages.
 */
import type { ColorCheckRequest } from './color-check-protocol'
import { createRequestHandler } from './request-handler'

const handleRequest = createRequestHandler(readPixels)

self.addEventListener('message', ({ data }: MessageEvent<ColorCheckRequest>) => {
  self.postMessage(handleRequest(data))
})

function readPixels(source: ImageBitmap): ImageData {
  const canvas = new OffscreenCanvas(source.width, source.height)
  const context = canvas.getContext('2d', { willReadFrequently: true, colorSpace: 'srgb' })
  if (!context) throw new Error('Pixel reader unavailable')
  context.drawImage(source, 0, 0)
  // Must come before the resize below, because setting a canvas's size clears it. The returned
  // pixels are a separate copy.
  const pixels = context.getImageData(0, 0, source.width, source.height)
  // Frees the canvas's copy without waiting for garbage collection.
  canvas.width = 1
  canvas.height = 1
  return pixels
}
