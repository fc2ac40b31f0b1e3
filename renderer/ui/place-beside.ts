/**
 * Computes a fixed element's `left` and `top` from the target's current rectangle and writes them
 * as inline styles. The element must already be laid out, since its measured size decides the
 * side.
 */
const GAP = 8
const WINDOW_EDGE = 8

export interface Placement {
  side: 'above' | 'below'
  align: 'start' | 'center' | 'end'
}

/** Puts a fixed element beside its target: on the other side when there is no room, never outside the window. */
export function placeBeside(element: HTMLElement, target: Element, wanted: Placement): void {
  const at = target.getBoundingClientRect()
  const { offsetWidth: width, offsetHeight: height } = element
  const above = at.top - GAP - height
  const below = at.bottom + GAP
  const fitsAbove = above >= WINDOW_EDGE
  const fitsBelow = below + height <= window.innerHeight - WINDOW_EDGE
  // If neither side fits, the wanted one stays. With a target top of 20 and a height of 100, above
  // is 20 - 8 - 100 = -88, so "above" flips when below fits.
  const goAbove = wanted.side === 'above' ? fitsAbove || !fitsBelow : !fitsBelow && fitsAbove
  const left = {
    start: at.left,
    center: at.left + (at.width - width) / 2,
    end: at.right - width,
  }[wanted.align]
  element.style.left = `${within(left, window.innerWidth - width)}px`
  element.style.top = `${within(goAbove ? above : below, window.innerHeight - height)}px`
}

function within(value: number, largest: number): number {
  return Math.round(Math.max(WINDOW_EDGE, Math.min(value, largest - WINDOW_EDGE)))
}
