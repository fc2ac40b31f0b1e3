import type { LocalGeneration } from '../../../contract/local-images'
import type { ImageVariant } from '../../api/records/image-variant'
import {
  type DeliveredImage,
  deliveredImageFromLocal,
  deliveredImageFromVariant,
} from './delivered-image'

/** Every image of the project: the service's in its order, then this machine's, earliest first. */
export function artworkList(
  variants: readonly ImageVariant[],
  localImages: readonly LocalGeneration[],
  apiBaseUrl: string,
): DeliveredImage[] {
  return [
    ...variants.map((variant) => deliveredImageFromVariant(variant, apiBaseUrl)),
    ...localImages.map((image) => deliveredImageFromLocal(image, localImages)),
  ]
}
