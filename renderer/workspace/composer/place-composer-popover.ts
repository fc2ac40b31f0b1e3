const GAP = 8
const SIDE_ROOM = 12
// Keeps clear of the window's strip, whose buttons must stay visible and usable.
const TOP_ROOM = 64
const NARROW = 640

/**
 * Puts a popover below its opener, or above when there is more use in it: the composer stands in
 * the middle of the home page but at the foot of the workspace.
 */
export function placeComposerPopover(
  panel: HTMLElement,
  opener: HTMLElement,
  align: 'start' | 'center' = 'start',
): void {
  const { innerWidth, innerHeight } = window
  panel.style.maxWidth = `${innerWidth - 2 * SIDE_ROOM}px`
  panel.style.maxHeight = `${Math.max(120, innerHeight - 80)}px`
  const at = opener.getBoundingClientRect()
  const { offsetWidth: width, offsetHeight: height } = panel

  const fitsBelow = height <= innerHeight - at.bottom - SIDE_ROOM
  const fitsAbove = height <= at.top - TOP_ROOM
  const below = fitsBelow && (at.top < innerHeight / 2 || !fitsAbove)
  const top = below ? at.bottom + GAP : at.top - height - GAP

  const centre = innerWidth <= NARROW ? innerWidth / 2 : at.left + at.width / 2
  const left = align === 'center' || innerWidth <= NARROW ? centre - width / 2 : at.left

  panel.style.top = `${Math.max(TOP_ROOM, Math.min(top, innerHeight - height - SIDE_ROOM))}px`
  panel.style.left = `${Math.max(SIDE_ROOM, Math.min(left, innerWidth - width - SIDE_ROOM))}px`
}
