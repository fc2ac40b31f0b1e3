/*
 * Loads the reference images among a project's assets as data URLs and runs the frozen-reference
 * check on each.
 */
import type { LocalImageRequest } from '../../../../contract/local-images'
import type { RemoteService } from '../../host-services'
import {
  type ProjectGenerationAsset,
  partitionProjectGenerationAssets,
} from '../../image-requests/project-assets'
import { verifyFrozenReferenceImage } from '../../image-requests/verify-frozen-reference'

export interface ReferenceImage extends ProjectGenerationAsset {
  dataUrl: string
}

export function readReferenceImages(
  { projectAssets, workflowManifestSha256 }: LocalImageRequest,
  service: Pick<RemoteService, 'imageToDataUrl'>,
): Promise<ReferenceImage[]> {
  const { referenceImages } = partitionProjectGenerationAssets(projectAssets)
  // The images load in parallel but keep their order. One failure rejects the whole list, so the
  // model is not asked with an image missing.
  return Promise.all(
    referenceImages.map(async (asset) => {
      const { dataUrl, mimeType } = await service.imageToDataUrl(asset.url)
      verifyFrozenReferenceImage(asset, dataUrl, workflowManifestSha256)
      return { ...asset, mimeType, dataUrl }
    }),
  )
}
