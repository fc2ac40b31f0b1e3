import { nodeLocalMatrix } from '../../../document/geometry/node-transform'
import { toDegrees } from '../../../document/geometry/rotation'
import type { NodePlacement } from '../../../document/records/scene-node'
import type { NodeChange } from '../../kiwi/node-change'
import type { KiwiMatrix } from '../../kiwi/values'

export const DEFAULT_NODE_SIZE = 100

export const PLACEMENT_FIELDS = ['x', 'y', 'width', 'height', 'rotation', 'flipX', 'flipY'] as const

const PLACEMENT_TOLERANCE = 1e-4

/** Converting a transform to a placement and back rounds it. */
export function isSamePlacement(a: NodePlacement, b: NodePlacement): boolean {
  return PLACEMENT_FIELDS.every(
    (field) => Math.abs(Number(a[field]) - Number(b[field])) < PLACEMENT_TOLERANCE,
  )
}

/** The inverse of `computeExportTransform`. A reflection always comes out as `flipX`. */
export function decomposeFigTransform({
  size,
  transform,
}: Pick<NodeChange, 'size' | 'transform'>): NodePlacement {
  const width = size?.x ?? DEFAULT_NODE_SIZE
  const height = size?.y ?? DEFAULT_NODE_SIZE
  if (!transform) return { x: 0, y: 0, width, height, rotation: 0, flipX: false, flipY: false }
  const { m00, m01, m02, m10, m11, m12 } = transform
  const flipX = m00 * m11 - m01 * m10 < 0
  const radians = Math.atan2(m10, flipX ? m11 : m00)
  const [cos, sin] = [Math.cos(radians), Math.sin(radians)]
  const sign = flipX ? -1 : 1
  // The offset is summed separately, so that an upright node keeps its translation exactly.
  const x = m02 + (sign * (cos * width - sin * height) - width) / 2
  const y = m12 + (sin * width + cos * height - height) / 2
  return { x, y, width, height, rotation: toDegrees(radians), flipX, flipY: false }
}

export function computeExportTransform(node: NodePlacement): KiwiMatrix {
  const [m00, m01, m02, m10, m11, m12] = nodeLocalMatrix(node)
  return { m00, m01, m02, m10, m11, m12 }
}
