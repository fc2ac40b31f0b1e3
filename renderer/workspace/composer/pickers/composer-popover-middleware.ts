import { autoPlacement, type Middleware, type Placement, shift, size } from '@floating-ui/react'

// The top padding keeps the title bar's buttons visible and usable.
const PADDING = { top: 64, right: 12, bottom: 12, left: 12 }
const NARROW_VIEWPORT_WIDTH = 640

const limitSize = size({
  apply({ elements: { floating } }) {
    floating.style.maxWidth = `${window.innerWidth - PADDING.left - PADDING.right}px`
    floating.style.maxHeight = `${Math.max(120, window.innerHeight - 80)}px`
  },
})

const centerInNarrowViewport: Middleware = {
  name: 'centerInNarrowViewport',
  fn: ({ rects }) =>
    window.innerWidth <= NARROW_VIEWPORT_WIDTH
      ? { x: (window.innerWidth - rects.floating.width) / 2 }
      : {},
}

/**
 * Opens a popover on the side of its chip with more room: the composer is in the middle of the home
 * page but at the bottom of the workspace.
 */
export function composerPopoverMiddleware(align: 'start' | 'center' = 'start'): Middleware[] {
  const allowedPlacements: Placement[] =
    align === 'start' ? ['bottom-start', 'top-start'] : ['bottom', 'top']
  return [
    limitSize,
    autoPlacement({ allowedPlacements, padding: PADDING }),
    centerInNarrowViewport,
    shift({ padding: PADDING, crossAxis: true }),
  ]
}
