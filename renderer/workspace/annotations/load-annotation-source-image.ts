import type { ImageDataUrlPayload } from '../../../contract/assets'
import { desktopClient } from '../../api/client/desktop-client'

const LOAD_TIMEOUT_MS = 20_000

/** The image as a data URL: pixels from any other address could not be read back for the picture. */
export function loadAnnotationSourceImage(
  url: string,
  signal: AbortSignal,
): Promise<ImageDataUrlPayload> {
  const limit = AbortSignal.any([signal, AbortSignal.timeout(LOAD_TIMEOUT_MS)])
  const givenUp = new Promise<never>((_, reject) => {
    const fail = () => reject(new Error('图片读取已取消或超时。'))
    if (limit.aborted) fail()
    else limit.addEventListener('abort', fail, { once: true })
  })
  return Promise.race([desktopClient.media.imageToDataUrl(url), givenUp])
}
