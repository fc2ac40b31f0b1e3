/*
 * Resolves an owner, a kind and an id to image bytes with their metadata. Variants go through the
 * injected reader, which may have to draw them, while every other kind is looked up as an uploaded
 * asset.
 */
import { isImage, readAsset } from '../assets/asset'
import type { FindPicture } from '../picture'
import type { ServiceContext } from '../records/service-context'
import type { ReadVariantPicture } from './variant-picture'

/** Finds the pictures that layer documents can be made from: delivered ones and uploaded ones. */
export function pictureFinder(
  { records, folder }: ServiceContext,
  readPicture: ReadVariantPicture,
): FindPicture {
  return async (ownerId, kind, id) => {
    if (kind === 'variant') {
      const picture = records.pictures.get(id)
      // An unknown id gives undefined here too, so a missing picture and another owner's picture
      // look the same to the caller.
      if (picture?.ownerId !== ownerId) return undefined
      const { projectId, recipe, title: name } = picture
      return { bytes: await readPicture(picture), mimeType: 'image/png', projectId, name, recipe }
    }
    const asset = records.assets.get(id)
    if (asset?.ownerId !== ownerId || !isImage(asset)) return undefined
    const { projectId, mimeType, fileName: name } = asset
    return { bytes: readAsset(folder, id), mimeType, projectId, name }
  }
}
