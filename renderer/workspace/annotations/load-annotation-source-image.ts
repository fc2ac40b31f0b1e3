import type { ImageDataUrlPayload } from '../../../contract/assets'
import { desktopClient } from '../../api/client/desktop-client'

/** Enough for the largest images over a slow connection. */
const LOAD_TIMEOUT_MS = 60_000

/** Loads the image as a data URL: a cross-origin image would taint the snapshot's canvas. */
export function loadAnnotationSourceImage(
  url: string,
  signal: AbortSignal,
): Promise<ImageDataUrlPayload> {
  const combinedSignal = AbortSignal.any([signal, AbortSignal.timeout(LOAD_TIMEOUT_MS)])
  const aborted = new Promise<never>((_, reject) => {
    const fail = () => reject(new Error('图片读取已取消或超时。'))
    if (combinedSignal.aborted) fail()
    else combinedSignal.addEventListener('abort', fail, { once: true })
  })
  return Promise.race([desktopClient.media.imageToDataUrl(url), aborted])
}
