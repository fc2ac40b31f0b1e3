import { runWorker } from './run-worker'

export type ImageFormat = 'png' | 'jpg'

export interface EncodeImageRequest {
  format: ImageFormat
  width: number
  height: number
  /** Unpremultiplied RGBA. The buffer is transferred to the worker. */
  pixels: ArrayBuffer
}

export type EncodeImageResponse = { ok: true; dataUrl: string } | { ok: false; error: string }

/**
 * Returns a data URL. On the page's own thread even `toBlob` blocks, once the browser has waited
 * too long for idle time.
 */
export async function encodeImage(request: EncodeImageRequest): Promise<string> {
  const worker = new Worker(new URL('./encode-image-worker.ts', import.meta.url), {
    type: 'module',
  })
  const response = await runWorker<EncodeImageResponse>(
    worker,
    request,
    [request.pixels],
    '画布导出失败。 ',
  )
  if (!response.ok) throw new Error(response.error)
  return response.dataUrl
}
