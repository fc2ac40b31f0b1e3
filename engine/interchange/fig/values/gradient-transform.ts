import { Matrix3 } from '../../../document/geometry/matrix3'
import { dot, scaleVector, subtractPoints } from '../../../document/geometry/vector-math'
import type { Transform2x3 } from '../../../document/records/paint'
import type { Point, Size } from '../../../document/records/point'
import type { KiwiVector } from '../../kiwi/values'

// A file's matrix maps the node's unit square to gradient space, and the engine's maps back. A
// linear gradient also differs in two ways. In a file it runs along y = 0.5, in the engine along
// y = 0. And its bands stretch with the node in a file, while the engine draws them perpendicular
// to the gradient's line in pixels, so the conversion depends on the node's size.

const SLANT_TOLERANCE = 1e-9
/** The minimum for the second row's component perpendicular to the first, in first-row lengths. */
const MIN_ROW_RATIO = 1e-3

/** Undefined for a matrix that describes no gradient. */
export function importGradientTransform(
  type: string,
  matrix: Transform2x3,
  size?: KiwiVector,
): Transform2x3 | undefined {
  if (type !== 'GRADIENT_LINEAR') return invert(matrix)
  // Only the first row decides the colors. A second row that is almost parallel to it would put the
  // start too far away for the renderer's 32-bit floats.
  const { m00, m01, m10, m11 } = matrix
  const isUsable = Math.abs(m00 * m11 - m01 * m10) > MIN_ROW_RATIO * (m00 ** 2 + m01 ** 2)
  const inverse = invert(isUsable ? matrix : { ...matrix, m10: -m01, m11: m00 })
  return inverse && fitLinearGradient(shiftAlongBands(inverse, 0.5), size)
}

export function exportGradientTransform(
  type: string,
  transform: Transform2x3,
  size: Size,
): Transform2x3 | undefined {
  if (type !== 'GRADIENT_LINEAR') return invert(transform)
  const [width, height] = [size.width || 1, size.height || 1]
  const [m01, m11] = [(-transform.m10 * height) / width, (transform.m00 * width) / height]
  return invert(shiftAlongBands({ ...transform, m01, m11 }, -0.5))
}

/**
 * Moves the end of an imported linear gradient along its band until its line is perpendicular to the
 * bands at this size. The second column keeps the bands' direction, so it can be fitted again.
 */
export function fitLinearGradient(transform: Transform2x3, size?: KiwiVector): Transform2x3 {
  const toPixels = ({ x, y }: Point) => ({ x: x * (size?.x || 1), y: y * (size?.y || 1) })
  const line = { x: transform.m00, y: transform.m10 }
  const band = { x: transform.m01, y: transform.m11 }
  const slant = dot(toPixels(line), toPixels(band)) / dot(toPixels(band), toPixels(band))
  if (!(Math.abs(slant) > SLANT_TOLERANCE)) return transform
  const { x, y } = subtractPoints(line, scaleVector(band, slant))
  return { ...transform, m00: x, m10: y }
}

function shiftAlongBands(transform: Transform2x3, distance: number): Transform2x3 {
  const { m01, m02, m11, m12 } = transform
  return { ...transform, m02: m02 + m01 * distance, m12: m12 + m11 * distance }
}

function invert({ m00, m01, m02, m10, m11, m12 }: Transform2x3): Transform2x3 | undefined {
  const m = Matrix3.invert([m00, m01, m02, m10, m11, m12, 0, 0, 1])
  return m ? { m00: m[0], m01: m[1], m02: m[2], m10: m[3], m11: m[4], m12: m[5] } : undefined
}
