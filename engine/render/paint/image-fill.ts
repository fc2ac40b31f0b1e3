import type { Canvas, Image, Shader } from 'canvaskit-wasm'
import { Matrix3 } from '../../document/geometry/matrix3'
import type { FillPaint } from '../../document/records/paint'
import type { Size } from '../../document/records/point'
import { fitIntoTexture, getDecodedImage } from './image-cache'
import type { PaintContext } from './paint-context'
import { adoptShader, toMatrix3 } from './shader'

/** B and C of the Mitchell resampling filter. */
const CUBIC_COEFFICIENT = 1 / 3
// The canvas keeps its matrix in single precision.
const SCALE_EPSILON = 1e-6
const OFFSET_EPSILON = 0.01

function imageOf(context: PaintContext, { imageHash }: FillPaint): Image | null {
  return imageHash ? getDecodedImage(context.images, context.graph.images, imageHash) : null
}

/** Sets the image on the fill paint; false when it is missing or broken. */
export function applyImageFill(
  context: PaintContext,
  canvas: Canvas,
  fill: FillPaint,
  box: Size,
): boolean {
  const image = imageOf(context, fill)
  return adoptShader(
    context.paints.fillPaint,
    image && makeImageShader(context, canvas, image, fill, box),
  )
}

function makeImageShader(
  context: PaintContext,
  canvas: Canvas,
  original: Image,
  fill: FillPaint,
  box: Size,
): Shader {
  const { TileMode, FilterMode, MipmapMode } = context.graphicsLibrary
  const image = fitIntoTexture(context.images, original, context.maxTextureSide ?? Infinity)
  const size = { width: original.width(), height: original.height() }
  const matrix = Matrix3.multiply(
    imageToNodeMatrix(fill, size, box),
    Matrix3.scaled(size.width / image.width(), size.height / image.height()),
  )
  const isTiled = fill.imageScaleMode === 'TILE'
  // Interpolating at double size and reducing again would blur an image that needs no resampling.
  if (context.supersampling && isPixelAligned(canvas, matrix, context.supersampling)) {
    const mode = isTiled ? TileMode.Repeat : TileMode.Clamp
    return image.makeShaderOptions(mode, mode, FilterMode.Nearest, MipmapMode.None, matrix)
  }
  if (isTiled) {
    return image.makeShaderCubic(
      TileMode.Repeat,
      TileMode.Repeat,
      CUBIC_COEFFICIENT,
      CUBIC_COEFFICIENT,
      matrix,
    )
  }
  // Mipmap sampling is far slower on a raster surface, and only shrinking gains from it.
  const mipmaps = mayShrink(matrix, context.deviceScale) ? MipmapMode.Linear : MipmapMode.None
  return image.makeShaderOptions(TileMode.Clamp, TileMode.Clamp, FilterMode.Linear, mipmaps, matrix)
}

/** Whether each pixel of the image covers exactly one pixel of the export. */
function isPixelAligned(canvas: Canvas, imageToNode: Matrix3, supersampling: number): boolean {
  const [a, b, x, c, d, y] = Matrix3.multiply(
    Matrix3.scaled(1 / supersampling, 1 / supersampling),
    canvas.getTotalMatrix() as Matrix3,
    imageToNode,
  )
  // Flips and right angles keep the alignment.
  const isUnitAxis = (u: number, v: number) =>
    Math.min(Math.abs(u), Math.abs(v)) < SCALE_EPSILON &&
    Math.abs(Math.hypot(u, v) - 1) < SCALE_EPSILON
  const isWhole = (offset: number) => Math.abs(offset - Math.round(offset)) < OFFSET_EPSILON
  return isUnitAxis(a, c) && isUnitAxis(b, d) && isWhole(x) && isWhole(y)
}

function mayShrink([a, b, , c, d]: Matrix3, deviceScale: number | null): boolean {
  return deviceScale === null || Math.min(Math.hypot(a, c), Math.hypot(b, d)) * deviceScale < 1
}

/** Maps the image's pixels into the node's box. */
export function imageToNodeMatrix(
  { imageScaleMode: mode, imageTransform }: FillPaint,
  image: Size,
  box: Size,
): Matrix3 {
  if (mode === 'TILE' && !imageTransform) return Matrix3.identity()
  const usesTransform = imageTransform && (mode === 'CROP' || mode === 'TILE')
  const inverse = usesTransform && Matrix3.invert(toMatrix3(imageTransform))
  if (inverse) {
    const toUnitSquare = Matrix3.scaled(1 / image.width, 1 / image.height)
    return Matrix3.multiply(Matrix3.scaled(box.width, box.height), inverse, toUnitSquare)
  }
  const scale = (mode === 'FIT' ? Math.min : Math.max)(
    box.width / image.width,
    box.height / image.height,
  )
  const left = (box.width - image.width * scale) / 2
  const top = (box.height - image.height * scale) / 2
  return [scale, 0, left, 0, scale, top, 0, 0, 1]
}

/**
 * Keeps the margins of a FIT image empty. A decal shader would too, but it fades the image's own
 * edges, visibly so when the image is enlarged.
 */
export function clipFitMargins(
  context: PaintContext,
  canvas: Canvas,
  fill: FillPaint,
  box: Size,
): void {
  const image = imageOf(context, fill)
  if (!image) return
  const { width, height } = box
  const [, , left, , , top] = imageToNodeMatrix(
    fill,
    { width: image.width(), height: image.height() },
    box,
  )
  // Along the other axis the shape's own edge suffices; clipping there would anti-alias it twice.
  const strip =
    left > top ? [left, -height, width - left, 2 * height] : [-width, top, 2 * width, height - top]
  canvas.clipRect(strip, context.graphicsLibrary.ClipOp.Intersect, true)
}
