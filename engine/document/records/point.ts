export interface Point {
  x: number
  y: number
}

// `space` never exists at run time. It is optional so that a plain `{ x, y }` fits every space,
// while a point that is known to be in one space is rejected where another is expected.

/** A point in page coordinates (canvas units). */
export type PagePoint = Point & { readonly space?: 'page' }
/** A point in CSS pixels of the canvas element: page × zoom + pan. */
export type ScreenPoint = Point & { readonly space?: 'screen' }
/** A point in a node's own unrotated box, where (0, 0) is the top-left corner. */
export type LocalPoint = Point & { readonly space?: 'local' }

export interface Size {
  width: number
  height: number
}

export interface BoundsRect extends Point, Size {}

export interface Bounds {
  minX: number
  minY: number
  maxX: number
  maxY: number
}
