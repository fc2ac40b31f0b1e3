import { hasArea } from '../../../document/geometry/bounds'
import { Matrix3 } from '../../../document/geometry/matrix3'
import {
  type HandleName,
  isUpright,
  nodeLocalMatrix,
} from '../../../document/geometry/node-transform'
import { normalizeDegrees } from '../../../document/geometry/rotation'
import { limitedSize, type SizeLimits } from '../../../document/geometry/size-limits'
import type { BoundsRect, Point, Size } from '../../../document/records/point'
import type { NodePlacement } from '../../../document/records/scene-node'
import { HANDLE_DIRECTIONS } from '../handles/hit-test-handles'

const MIN_SIZE = 1

/** The box's size after dragging a handle. A length is negative past the opposite handle. */
function signedSize(direction: Point, before: Size, delta: Point): Size {
  return {
    width: before.width + direction.x * delta.x,
    height: before.height + direction.y * delta.y,
  }
}

/**
 * The box after dragging a handle by `delta`, given in the node's own axes. The opposite handle
 * stays where it is; dragging past it puts the box on its other side.
 */
export function resizeRect(
  handle: HandleName,
  before: NodePlacement & Partial<SizeLimits>,
  delta: Point,
  lockAspect: boolean,
  minSize = MIN_SIZE,
): BoundsRect {
  const direction = HANDLE_DIRECTIONS[handle]
  const free = signedSize(direction, before, delta)
  const wanted =
    lockAspect && hasArea(before) ? lockAspectRect(free, before, direction, delta) : free
  const limited = limitedSize(
    { width: Math.abs(wanted.width), height: Math.abs(wanted.height) },
    before,
  )
  const signed = {
    width: withSignOf(wanted.width, limited.width),
    height: withSignOf(wanted.height, limited.height),
  }
  const width = Math.round(Math.max(Math.min(minSize, before.width), Math.abs(signed.width)))
  const height = Math.round(Math.max(Math.min(minSize, before.height), Math.abs(signed.height)))

  if (isUpright(before)) {
    return {
      x: Math.round(before.x + spanStart(direction.x, before.width, signed.width)),
      y: Math.round(before.y + spanStart(direction.y, before.height, signed.height)),
      width,
      height,
    }
  }
  // The position is not rounded here: that would make the opposite handle jitter.
  const center = Matrix3.mapPoint(nodeLocalMatrix(before), {
    x: spanStart(direction.x, before.width, withSignOf(signed.width, width)) + width / 2,
    y: spanStart(direction.y, before.height, withSignOf(signed.height, height)) + height / 2,
  })
  return { x: center.x - width / 2, y: center.y - height / 2, width, height }
}

/** A line's box after dragging a handle, with the flip and rotation that keep its ends in place. */
export function resizeLine(
  handle: HandleName,
  before: NodePlacement,
  delta: Point,
  lockAspect: boolean,
): BoundsRect & Pick<NodePlacement, 'flipX' | 'rotation'> {
  const end = lineHandle(handle, before)
  const { width, height } = signedSize(HANDLE_DIRECTIONS[end], before, delta)
  const isFlipped = width < 0 !== height < 0
  return {
    ...resizeRect(end, before, delta, lockAspect, 0),
    flipX: before.flipX !== isFlipped,
    // The flip applies after the rotation, whose direction it reverses.
    rotation: isFlipped ? normalizeDegrees(-before.rotation) : before.rotation,
  }
}

/** At each end of a straight line two handles coincide, but the line runs from nw to se. */
function lineHandle(handle: HandleName, { width, height }: Size): HandleName {
  if (hasArea({ width, height })) return handle
  const { x, y } = HANDLE_DIRECTIONS[handle]
  return (height === 0 ? x : y) < 0 ? 'nw' : 'se'
}

/**
 * Restores the aspect ratio by deriving one length from the other. An edge handle keeps the length
 * on its own axis; a corner keeps the one along which the pointer moved farther.
 */
function lockAspectRect(free: Size, before: Size, direction: Point, delta: Point): Size {
  const ratio = before.width / before.height
  const widthLeads =
    direction.y === 0 || (direction.x !== 0 && Math.abs(delta.x) > Math.abs(delta.y))
  return widthLeads
    ? { width: free.width, height: withSignOf(free.height, Math.abs(free.width) / ratio) }
    : { width: withSignOf(free.width, Math.abs(free.height) * ratio), height: free.height }
}

/** Where the new span begins on one axis, measured from the old one's start. */
function spanStart(direction: number, oldLength: number, signedLength: number): number {
  if (direction > 0) return Math.min(signedLength, 0)
  if (direction < 0) return oldLength - Math.max(signedLength, 0)
  return (oldLength - Math.abs(signedLength)) / 2
}

function withSignOf(sign: number, magnitude: number): number {
  return sign < 0 ? -magnitude : magnitude
}
