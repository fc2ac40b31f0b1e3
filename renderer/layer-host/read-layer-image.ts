import type { ImageDataUrlPayload } from '../../contract/assets'
import { desktopClient } from '../api/client/desktop-client'
import { errorMessageText } from '../api/client/error-message-text'

/** Reads an image through the host, whose error messages are reworded for the layer editor. */
export function readLayerImage(url: string): Promise<ImageDataUrlPayload> {
  return desktopClient.media.imageToDataUrl(url).catch((cause) => {
    const message = errorMessageText(cause, '图片图层加载失败。')
      .replace('无法读取批注原图', '图片图层加载失败')
      .replace('生成批注截图', '用于图层编辑')
    throw new Error(message, { cause })
  })
}
