import type { PagePoint, Point, ScreenPoint } from '../../document/records/point'

export const MouseButton = { left: 0, middle: 1 } as const

/** One mouse or touch event, as the tools see it. */
export interface PointerSample {
  /** The position in CSS pixels of the window, which stays valid if the canvas element moves. */
  client: Point
  screen: ScreenPoint
  page: PagePoint
  button: number
  shiftKey: boolean
  altKey: boolean
  metaOrCtrlKey?: boolean
  spaceKey?: boolean
}
