/*
 * Turns raw RGBA pixels from a message into a PNG or JPEG data URL. `encode` draws them on an
 * offscreen canvas, compresses that to a blob and puts the blob's base64 text behind a `data:`
 * prefix. The listener posts one reply per message, and a failure travels in it as `ok: false`.
 */
import { readFileBase64 } from '../../renderer/api/client/read-file-base64'
import type { EncodeImageRequest, EncodeImageResponse, ImageFormat } from './encode-image'

const ENCODE_OPTIONS: Record<ImageFormat, ImageEncodeOptions> = {
  png: { type: 'image/png' },
  jpg: { type: 'image/jpeg', quality: 0.92 },
}
const JPEG_BACKGROUND = '#ffffff'

self.addEventListener('message', async ({ data }: MessageEvent<EncodeImageRequest>) => {
  // Without this catch a rejected `encode` would post nothing, and the page would get no reply.
  const response = await encode(data).catch((error): EncodeImageResponse => {
    console.warn('Image encoding failed:', error)
    return { ok: false, error: '画布导出失败。 ' }
  })
  self.postMessage(response)
})

async function encode({
  format,
  width,
  height,
  pixels,
}: EncodeImageRequest): Promise<EncodeImageResponse> {
  const canvas = new OffscreenCanvas(width, height)
  // This keeps the canvas off the GPU, from where the encoder would have to read it back.
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) {
    return { ok: false, error: format === 'jpg' ? '浏览器不支持 JPG 导出。 ' : '画布导出失败。 ' }
  }
  context.putImageData(new ImageData(new Uint8ClampedArray(pixels), width, height), 0, 0)
  if (format === 'jpg') {
    // JPEG has no alpha channel, so white goes beneath the pixels already drawn. The default mode
    // would paint over them.
    context.globalCompositeOperation = 'destination-over'
    context.fillStyle = JPEG_BACKGROUND
    context.fillRect(0, 0, width, height)
  }
  const blob = await canvas.convertToBlob(ENCODE_OPTIONS[format])
  return { ok: true, dataUrl: `data:${blob.type};base64,${await readFileBase64(blob)}` }
}
