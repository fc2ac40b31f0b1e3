const MARGIN = 16
const GAP = 18
const WIDTH = 320
const ARROW_EDGE = 22

interface Size {
  width: number
  height: number
}

type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom' | 'width' | 'height'>

export interface CoachmarkPlace {
  /** Where the bubble stands, as seen from its target. */
  side: 'right' | 'bottom' | 'top'
  x: number
  y: number
  /** How far along the bubble's edge the arrow points at the target. */
  arrow: number
}

export function coachmarkWidth(window: Size): number {
  return Math.min(WIDTH, window.width - 2 * MARGIN)
}

/** Beside the target where there is room, else under it, else over it; never outside the window. */
export function placeCoachmark(target: Box, bubble: Size, window: Size): CoachmarkPlace {
  const middle = { x: target.left + target.width / 2, y: target.top + target.height / 2 }
  const right = target.right + GAP
  const below = target.bottom + GAP
  const above = target.top - GAP - bubble.height

  let side: CoachmarkPlace['side'] = 'bottom'
  if (right + bubble.width <= window.width - MARGIN) side = 'right'
  else if (below + bubble.height > window.height - MARGIN && above >= MARGIN) side = 'top'

  const wanted = {
    right: { x: right, y: middle.y - bubble.height / 2 },
    bottom: { x: target.left, y: below },
    top: { x: target.left, y: above },
  }[side]
  const x = between(wanted.x, MARGIN, window.width - bubble.width - MARGIN)
  const y = between(wanted.y, MARGIN, window.height - bubble.height - MARGIN)
  const arrow =
    side === 'right'
      ? between(middle.y - y, ARROW_EDGE, bubble.height - ARROW_EDGE)
      : between(middle.x - x, ARROW_EDGE, bubble.width - ARROW_EDGE)
  return { side, x, y, arrow }
}

function between(value: number, smallest: number, largest: number): number {
  return Math.max(smallest, Math.min(value, largest))
}
