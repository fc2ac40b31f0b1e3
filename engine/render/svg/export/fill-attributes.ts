import { imageSize } from 'image-size'
import type { Matrix3 } from '../../../document/geometry/matrix3'
import { bytesToBase64 } from '../../../document/records/base64'
import type { FillPaint } from '../../../document/records/paint'
import type { Size } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import { pngOrientation } from '../../paint/exif-orientation'
import { imageToNodeMatrix } from '../../paint/image-fill'
import { roundTo } from '../../paths/write-path-data'
import { opacityValue, solidFillAttributes } from './color-attributes'
import { define, type ExportContext } from './export-context'
import { defineGradient } from './gradient-definition'
import { type Attributes, element } from './svg-element'

/** A large image is scaled down so far that the usual two decimals would distort it. */
const MATRIX_DECIMALS = 6

export const NO_FILL: Attributes = { fill: 'none' }

/** The attributes of each visible fill that SVG can express; adds the definitions that they need. */
export function fillAttributeList(
  context: ExportContext,
  node: SceneNode,
  fills: readonly FillPaint[],
): Attributes[] {
  return fills.flatMap<Attributes>((fill) => {
    if (!fill.visible) return []
    if (fill.type === 'SOLID') return solidFillAttributes(context, fill)
    const defineServer = fill.type === 'IMAGE' ? defineImagePattern : defineGradient
    const url = defineServer(context, node, fill, outlineSpansBox(node))
    return url ? { fill: url, 'fill-opacity': opacityValue(fill.opacity) } : []
  })
}

/**
 * Paints are laid out in the node's box, but "objectBoundingBox" units refer to the bounds of the
 * element that is drawn: they fit only where the two are the same.
 */
function outlineSpansBox({ type, arcData }: SceneNode): boolean {
  if (type === 'ELLIPSE') return !arcData
  return type !== 'STAR' && type !== 'POLYGON' && type !== 'VECTOR' && type !== 'TEXT'
}

function defineImagePattern(
  context: ExportContext,
  { width, height }: SceneNode,
  fill: FillPaint,
  inBoxUnits: boolean,
): string | null {
  const bytes = fill.imageHash && context.graph.images.get(fill.imageHash)
  if (!bytes) return null
  const href = `data:${imageMimeType(bytes)};base64,${bytesToBase64(bytes)}`
  const mode = fill.imageScaleMode
  const size = mode === 'CROP' || mode === 'TILE' ? readImageSize(bytes) : null
  if (size) {
    const transform = matrixText(imageToNodeMatrix(fill, size, { width, height }))
    const tile = mode === 'TILE' ? { ...size, patternTransform: transform } : { width, height }
    const image = { href, ...size, transform: mode === 'TILE' ? undefined : transform }
    return definePattern(context, { patternUnits: 'userSpaceOnUse', ...tile }, image)
  }
  const tile = inBoxUnits
    ? { patternUnits: 'objectBoundingBox', width: 1, height: 1 }
    : { patternUnits: 'userSpaceOnUse', width, height }
  const preserveAspectRatio = mode === 'FIT' ? 'xMidYMid meet' : 'xMidYMid slice'
  return definePattern(context, tile, { href, width, height, preserveAspectRatio })
}

function definePattern(context: ExportContext, tile: Attributes, image: Attributes): string {
  return define(context, 'img', (id) =>
    element('pattern', { id, ...tile }, [element('image', image)]),
  )
}

/** The size at which the image is shown, after its EXIF orientation. */
function readImageSize(bytes: Uint8Array): Size | null {
  try {
    const { width, height, orientation = pngOrientation(bytes) } = imageSize(bytes)
    const isOnItsSide = orientation >= 5 && orientation <= 8
    return isOnItsSide ? { width: height, height: width } : { width, height }
  } catch {
    // The bytes are not an image, or one of a format that image-size doesn't know.
    return null
  }
}

function matrixText([a, c, e, b, d, f]: Matrix3): string {
  return `matrix(${[a, b, c, d, e, f].map((value) => roundTo(value, MATRIX_DECIMALS)).join(' ')})`
}

function imageMimeType([first, second]: Uint8Array): string {
  if (first === 0xff && second === 0xd8) return 'image/jpeg'
  // "RI" of "RIFF".
  return first === 0x52 && second === 0x49 ? 'image/webp' : 'image/png'
}
