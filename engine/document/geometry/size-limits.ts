import type { Size } from '../records/point'
import type { SceneNode } from '../records/scene-node'

export type SizeLimits = Pick<SceneNode, 'minWidth' | 'maxWidth' | 'minHeight' | 'maxHeight'>

/** The size within the limits. As in CSS, a minimum overrules a lower maximum. */
export function limitedSize({ width, height }: Size, limits: Partial<SizeLimits>): Size {
  const { minWidth, maxWidth, minHeight, maxHeight } = limits
  return {
    width: Math.max(minWidth ?? 0, Math.min(width, maxWidth ?? Infinity)),
    height: Math.max(minHeight ?? 0, Math.min(height, maxHeight ?? Infinity)),
  }
}
