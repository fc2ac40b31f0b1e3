import { Matrix3 } from '../../document/geometry/matrix3'
import type { Point } from '../../document/records/point'

/** A linear gradient's bands are perpendicular to this line. */
interface GradientLine {
  start: Point
  end: Point
}

/**
 * The line that gives the same gradient in another space. Mapping both ends is not enough: an uneven
 * scale or a skew tilts the bands, so the end moves along its band until they are perpendicular again.
 */
export function mapGradientLine(matrix: Matrix3, line: GradientLine): GradientLine {
  const start = Matrix3.mapPoint(matrix, line.start)
  const end = Matrix3.mapPoint(matrix, line.end)
  const [a, b, , c, d] = matrix
  const [dx, dy] = [line.end.x - line.start.x, line.end.y - line.start.y]
  const band = { x: b * dx - a * dy, y: d * dx - c * dy }
  const lengthSquared = band.x ** 2 + band.y ** 2
  if (lengthSquared === 0) return { start, end }
  const shift = ((end.x - start.x) * band.x + (end.y - start.y) * band.y) / lengthSquared
  return { start, end: { x: end.x - shift * band.x, y: end.y - shift * band.y } }
}
