/*
 * Finds the small shift that lines a box up with its siblings, and the guides that show it. Each
 * axis is solved on its own by comparing start, center and end of the box with those of each
 * sibling; both results are then combined.
 */
import type { Bounds } from '../../../document/records/point'
import type { SnapGuide } from '../../../document/records/state/overlay-hints'

interface Snap {
  dx: number
  dy: number
  guides: SnapGuide[]
}

interface AxisSnap {
  offset: number
  /** The coordinate of the sibling's edge or center. */
  position: number
  sibling: Bounds
}

/** The start, the center and the end of a span. */
const SNAP_FRACTIONS = [0, 0.5, 1]

/**
 * The offset, per axis, that aligns an edge or the center of `box` with the nearest edge or center
 * of a sibling.
 */
export function snapBoxToSiblings(
  box: Bounds,
  siblings: readonly Bounds[],
  tolerance: number,
): Snap {
  const x = snapAxis('x', box, siblings, tolerance)
  const y = snapAxis('y', box, siblings, tolerance)
  const dx = x?.offset ?? 0
  const dy = y?.offset ?? 0
  const guides: SnapGuide[] = []
  if (x) {
    // The guide reaches over both boxes as they look after the shift, so its ends need the offset
    // of the other axis.
    const from = Math.min(box.minY + dy, x.sibling.minY)
    guides.push({
      axis: 'x',
      position: x.position,
      from,
      to: Math.max(box.maxY + dy, x.sibling.maxY),
    })
  }
  if (y) {
    const from = Math.min(box.minX + dx, y.sibling.minX)
    guides.push({
      axis: 'y',
      position: y.position,
      from,
      to: Math.max(box.maxX + dx, y.sibling.maxX),
    })
  }
  return { dx, dy, guides }
}

function snapAxis(
  axis: 'x' | 'y',
  box: Bounds,
  siblings: readonly Bounds[],
  tolerance: number,
): AxisSnap | null {
  const isX = axis === 'x'
  const start = isX ? box.minX : box.minY
  const end = isX ? box.maxX : box.maxY
  let best: AxisSnap | null = null
  for (const sibling of siblings) {
    const siblingStart = isX ? sibling.minX : sibling.minY
    const siblingEnd = isX ? sibling.maxX : sibling.maxY
    // A sibling whose span lies farther away than the tolerance can't offer a match.
    if (siblingStart > end + tolerance || siblingEnd < start - tolerance) continue
    for (const siblingFraction of SNAP_FRACTIONS) {
      const position = siblingStart + siblingFraction * (siblingEnd - siblingStart)
      for (const fraction of SNAP_FRACTIONS) {
        const offset = position - (start + fraction * (end - start))
        // The first match may be as far as the tolerance, later ones must be strictly nearer, so a
        // tie keeps the earlier one. With a box from 100 to 140, a sibling from 143 to 203 and a
        // tolerance of 5, the offset is 3.
        const isNearer = best
          ? Math.abs(offset) < Math.abs(best.offset)
          : Math.abs(offset) <= tolerance
        if (isNearer) best = { offset, position, sibling }
      }
    }
  }
  return best
}
