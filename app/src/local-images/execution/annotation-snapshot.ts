/*
 * Turns the annotated screenshot of a revision from a base64 data URL into a file for the
 * multipart form.
 */
import type { LocalImageRequest } from '../../../../contract/local-images'
import { imageExtensionFromMime } from '../../files/image-extension'
import type { ImageFile } from './image-form'

const MAX_SNAPSHOT_BYTES = 10 * 1024 * 1024

/** Decodes the annotated screenshot of a revision, if it has one. */
export function annotationSnapshotFile(
  snapshot: LocalImageRequest['annotationSnapshot'],
): ImageFile | undefined {
  const dataUrl = snapshot?.data_url?.trim()
  if (!dataUrl) return undefined
  const [header = '', data] = dataUrl.split(';base64,', 2)
  if (!header.startsWith('data:image/') || data === undefined) {
    throw new Error('图片批注截图格式无效。')
  }
  // `data:image/PNG;name=a;base64,AAAA` has the header `data:image/PNG;name=a`, which gives
  // `image/png` here.
  const mimeType = header.slice('data:'.length).split(';')[0]!.toLowerCase()
  if (!['image/png', 'image/jpeg', 'image/webp'].includes(mimeType)) {
    throw new Error('图片批注截图格式仅支持 PNG、JPEG 或 WebP。')
  }
  const bytes = Buffer.from(data, 'base64')
  // The limit counts decoded bytes, not base64 characters; exactly 10 MiB still passes.
  if (bytes.length > MAX_SNAPSHOT_BYTES) throw new Error('图片批注截图过大，不能执行修改。')
  return { bytes, mimeType, fileName: `annotation${imageExtensionFromMime(mimeType)}` }
}
