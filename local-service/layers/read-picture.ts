import { imageSize } from 'image-size'
import type { LayerSize } from '../../contract/layer-editor'
import { Refusal } from '../http/refusal'

/** The size that a picture is shown in; anything that is no picture is refused. */
export function pictureSize(bytes: Buffer): LayerSize {
  try {
    const { width, height, orientation = 1 } = imageSize(bytes)
    // From 5 on the picture is stored lying on its side.
    return orientation < 5 ? { width, height } : { width: height, height: width }
  } catch {
    throw new Refusal(400, 'IMAGE_INVALID', '无法读取这张图片。')
  }
}

/** The bytes of a data URL that holds a picture, of the given size if one is given. */
export function pictureOfDataUrl(
  value: unknown,
  size?: LayerSize,
): { mimeType: string; bytes: Buffer } {
  const [, mimeType = '', base64 = ''] =
    /^data:(image\/(?:png|jpeg));base64,(.+)$/s.exec(typeof value === 'string' ? value : '') ?? []
  const bytes = Buffer.from(base64, 'base64')
  const { width, height } = pictureSize(bytes)
  if (size && (width !== size.width || height !== size.height)) {
    throw new Refusal(400, 'IMAGE_SIZE_INVALID', '图片尺寸与画布不一致。')
  }
  return { mimeType, bytes }
}
