import { type DeliveredImage, isNewVersion } from '../../delivery/delivered-image'

export interface ArtworkSelection {
  readonly id: string
  /** The ids of all images at the time of the selection. */
  readonly known: ReadonlySet<string>
}

/** The latest version that arrived after the user selected an image, or else the selected image. */
export function selectedArtwork(
  images: readonly DeliveredImage[],
  selection: ArtworkSelection | undefined,
): DeliveredImage | undefined {
  if (!selection) return latest(images)
  const versions = images.filter((image) => isNewVersion(image) && !selection.known.has(image.id))
  return latest(versions) ?? images.find(({ id }) => id === selection.id) ?? latest(images)
}

function latest(images: readonly DeliveredImage[]): DeliveredImage | undefined {
  return images.toSorted((a, b) => a.time - b.time).at(-1)
}
