/*
 * Finds the image that a revision starts from and returns its bytes with its project and plan
 * index. A saved image with the requested id takes precedence and is read from disk; otherwise the
 * data URL in the request is decoded.
 */
import { readFile } from 'node:fs/promises'
import { lookup } from 'mrmime'
import type { LocalImageRequest } from '../../../../contract/local-images'
import { imageExtensionFromMime } from '../../files/image-extension'
import { safeFileName } from '../../files/safe-file-name'
import type { ExecutionDeps } from './execution-deps'
import type { ImageFile } from './image-form'

/** The image to revise: a saved image, or else the data URL in the request. */
export interface RevisionSource extends ImageFile {
  projectId: string
  sourceImageId: string
  /** The plan index of the image being revised, or 0 if unknown. */
  planIndex: number
}

const IMAGE_MIME_TYPE = /^image\/(png|jpeg|webp|gif|avif|heic|heif)$/

export async function localRevisionSource(
  request: LocalImageRequest,
  { savedImages, service }: Pick<ExecutionDeps, 'savedImages' | 'service'>,
): Promise<RevisionSource> {
  const saved = savedImages.findLocalGeneration(request.sourceImageId)
  if (saved) {
    // The type comes from the file's extension, with PNG for an unknown one.
    return {
      bytes: await readFile(saved.filePath),
      mimeType: lookup(saved.filePath) ?? 'image/png',
      fileName: saved.fileName || 'source.png',
      projectId: saved.projectId,
      sourceImageId: saved.id,
      planIndex: saved.planIndex,
    }
  }
  const dataUrl = request.sourceImageDataUrl?.trim() ?? ''
  // Lets only base64 image data URLs through, so a web address or file path does not reach
  // `imageToDataUrl`.
  if (!/^data:image\/[^;,]+;base64,/i.test(dataUrl)) {
    throw new Error('只能修改桌面端已登记的本地图片，或可读取的服务器候选图。')
  }
  // imageToDataUrl enforces the allowed types and the size limit.
  const payload = await service.imageToDataUrl(dataUrl)
  const wantedType = request.sourceImageMimeType?.toLowerCase() ?? ''
  // A listed type in the request wins over the reported one: `image/HEIC` gives `image/heic`,
  // while `image/svg+xml` or no type falls back to `payload.mimeType`.
  const mimeType = IMAGE_MIME_TYPE.test(wantedType) ? wantedType : payload.mimeType
  return {
    bytes: Buffer.from(payload.dataUrl.slice(payload.dataUrl.indexOf(',') + 1), 'base64'),
    mimeType,
    fileName: safeFileName(
      request.sourceImageFileName || `source${imageExtensionFromMime(mimeType)}`,
      'source.png',
    ),
    projectId: request.projectId || 'local',
    sourceImageId: request.sourceImageId ?? '',
    planIndex: request.planIndex ?? 0,
  }
}
