/*
 * Resolves an owner, a kind and an id to the bytes, project, name and, where known, recipe of an
 * image. Variants come from the injected reader, and every other kind is looked up as an asset.
 * Unknown ids, foreign owners and non-image assets all give undefined.
 */
import { isImage, readAsset } from '../assets/asset'
import type { FindSourceImage } from '../images/image-recipe'
import type { ServiceContext } from '../records/service-context'
import type { ReadVariantImage } from './variant-image'

/** Looks up the images that a layer document can start from: variants and uploads. */
export function createSourceImageFinder(
  { records, folder }: ServiceContext,
  readImage: ReadVariantImage,
): FindSourceImage {
  return async (ownerId, kind, id) => {
    if (kind === 'variant') {
      const image = records.images.get(id)
      if (image?.ownerId !== ownerId) return undefined
      const { projectId, recipe, title: name } = image
      return { bytes: await readImage(image), mimeType: 'image/png', projectId, name, recipe }
    }
    const asset = records.assets.get(id)
    if (asset?.ownerId !== ownerId || !isImage(asset)) return undefined
    const { projectId, mimeType, fileName: name, sha256 } = asset
    // Matches by content hash, so an upload whose hash is on record gets that recipe back; for
    // others it stays undefined.
    const recipe = records.drawnImages.get(sha256)?.recipe
    return { bytes: readAsset(folder, id), mimeType, projectId, name, recipe }
  }
}
