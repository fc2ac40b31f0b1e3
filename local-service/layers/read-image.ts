import { imageSize } from 'image-size'
import type { LayerSize } from '../../contract/layer-document'
import { HttpError } from '../http/http-error'

/** The image's display size. Rejects bytes that are not an image. */
export function readImageSize(bytes: Buffer): LayerSize {
  try {
    const { width, height, orientation = 1 } = imageSize(bytes)
    // EXIF orientations 5 to 8 swap width and height.
    return orientation < 5 ? { width, height } : { width: height, height: width }
  } catch {
    throw new HttpError(400, 'IMAGE_INVALID', '无法读取这张图片。')
  }
}

/** Decodes a PNG or JPEG data URL, optionally requiring an exact size. */
export function decodeImageDataUrl(
  value: unknown,
  size?: LayerSize,
): { mimeType: string; bytes: Buffer } {
  const [, mimeType = '', base64 = ''] =
    /^data:(image\/(?:png|jpeg));base64,(.+)$/s.exec(typeof value === 'string' ? value : '') ?? []
  const bytes = Buffer.from(base64, 'base64')
  const { width, height } = readImageSize(bytes)
  if (size && (width !== size.width || height !== size.height)) {
    throw new HttpError(400, 'IMAGE_SIZE_INVALID', '图片尺寸与画布不一致。')
  }
  return { mimeType, bytes }
}
