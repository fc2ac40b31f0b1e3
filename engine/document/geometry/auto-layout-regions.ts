import type { BoundsRect } from '../records/point'
import type { SceneNode } from '../records/scene-node'
import type { PaddingSide } from '../records/state/overlay-hints'

// The parts of an auto layout frame that can be hovered, in the frame's local coordinates.

export const PADDING_SIDES: readonly PaddingSide[] = ['top', 'bottom', 'left', 'right']

export const PADDING_FIELDS = {
  top: 'paddingTop',
  bottom: 'paddingBottom',
  left: 'paddingLeft',
  right: 'paddingRight',
} as const satisfies Record<PaddingSide, keyof SceneNode>

interface SpacingGap extends BoundsRect {
  /** The index of the flow child before the gap. */
  index: number
}

/** The gaps between neighboring flow children. Overlapping neighbors have none. */
export function spacingGaps(frame: SceneNode, children: readonly SceneNode[]): SpacingGap[] {
  if (frame.itemSpacing <= 0) return []
  return children.slice(1).flatMap((next, index) => {
    const previous = children[index]!
    if (frame.layoutMode === 'HORIZONTAL') {
      const x = previous.x + previous.width
      const height = frame.height - frame.paddingTop - frame.paddingBottom
      return next.x < x ? [] : { index, x, y: frame.paddingTop, width: next.x - x, height }
    }
    const y = previous.y + previous.height
    const width = frame.width - frame.paddingLeft - frame.paddingRight
    return next.y < y ? [] : { index, x: frame.paddingLeft, y, width, height: next.y - y }
  })
}

/** The strip along one edge of the frame, by default as deep as its padding there. */
export function paddingBand(
  frame: SceneNode,
  side: PaddingSide,
  depth = frame[PADDING_FIELDS[side]],
): BoundsRect {
  const { width, height } = frame
  switch (side) {
    case 'top':
      return { x: 0, y: 0, width, height: depth }
    case 'bottom':
      return { x: 0, y: height - depth, width, height: depth }
    case 'left':
      return { x: 0, y: 0, width: depth, height }
    case 'right':
      return { x: width - depth, y: 0, width: depth, height }
  }
}
