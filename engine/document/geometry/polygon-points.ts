import { clamp } from '../records/clamp'
import type { LocalPoint } from '../records/point'
import type { SceneNode } from '../records/scene-node'

const MIN_POINT_COUNT = 3
/** With more points, a boolean operation takes seconds to unite a star with its stroke. */
const MAX_POINT_COUNT = 100

/** Bounds the count of a pasted or imported shape, which could otherwise hang every frame. */
export function limitPointCount(count: number): number {
  return clamp(count, 0, MAX_POINT_COUNT)
}

/** The corners of a POLYGON or STAR, clockwise from the top center. */
export function polygonPoints(
  node: Pick<SceneNode, 'type' | 'width' | 'height' | 'pointCount' | 'starInnerRadius'>,
): LocalPoint[] {
  const isStar = node.type === 'STAR'
  const count = Math.max(MIN_POINT_COUNT, node.pointCount) * (isStar ? 2 : 1)
  const halfWidth = node.width / 2
  const halfHeight = node.height / 2
  return Array.from({ length: count }, (_, index) => {
    const angle = -Math.PI / 2 + (2 * Math.PI * index) / count
    const radius = isStar && index % 2 === 1 ? node.starInnerRadius : 1
    return {
      x: halfWidth + halfWidth * radius * Math.cos(angle),
      y: halfHeight + halfHeight * radius * Math.sin(angle),
    }
  })
}
