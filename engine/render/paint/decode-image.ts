import type { Image } from 'canvaskit-wasm'
import { deleteAfter } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { withRasterSurface } from '../library/raster-surface'
import { pngOrientation, withoutWebpExif } from './exif-orientation'

type Axis = readonly [alongX: number, alongY: number]

/** For each EXIF orientation, from 1, how the x and y of the file add to those of the shown image. */
const ORIENTATIONS: readonly { x: Axis; y: Axis }[] = [
  { x: [1, 0], y: [0, 1] },
  { x: [-1, 0], y: [0, 1] },
  { x: [-1, 0], y: [0, -1] },
  { x: [1, 0], y: [0, -1] },
  { x: [0, 1], y: [1, 0] },
  { x: [0, -1], y: [1, 0] },
  { x: [0, -1], y: [-1, 0] },
  { x: [0, 1], y: [-1, 0] },
]

/**
 * Decodes an image as browsers show it. They apply the EXIF orientation of JPEG and PNG files, the
 * graphics library that of JPEG and WebP files. Null when the bytes are not an image.
 */
export function decodeImage(library: GraphicsLibrary, bytes: Uint8Array): Image | null {
  const image = library.MakeImageFromEncoded(withoutWebpExif(bytes))
  const orientation = ORIENTATIONS[pngOrientation(bytes) - 1]
  if (!image || !orientation || orientation === ORIENTATIONS[0]) return image
  return deleteAfter(image, () => orientImage(library, image, orientation))
}

function orientImage(
  library: GraphicsLibrary,
  image: Image,
  { x, y }: (typeof ORIENTATIONS)[number],
): Image | null {
  const lengthOf = (axis: Axis) => (axis[0] === 0 ? image.height() : image.width())
  const originOf = (axis: Axis) => (axis.includes(-1) ? lengthOf(axis) : 0)
  return withRasterSurface(library, lengthOf(x), lengthOf(y), (surface) => {
    const canvas = surface.getCanvas()
    canvas.concat([...x, originOf(x), ...y, originOf(y), 0, 0, 1])
    canvas.drawImage(image, 0, 0)
    return surface.makeImageSnapshot()
  })
}
