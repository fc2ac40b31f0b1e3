import type { Color, Rgb } from '../color'
import type { NodeId } from '../node-id'

// What the tools write into the editor state for the overlays to draw, in page coordinates.

/** A vertical line at x = `position` for axis "x", a horizontal one at y = `position` for "y". */
export interface SnapGuide {
  axis: 'x' | 'y'
  position: number
  from: number
  to: number
}

export interface RotationPreview {
  nodeId: NodeId
  /** In degrees. */
  angle: number
}

export interface LayoutInsertIndicator {
  parentId: NodeId
  /** Among the parent's children without the moved ones. */
  index: number
  x: number
  y: number
  length: number
  /** Of the line itself: "VERTICAL" across a row, "HORIZONTAL" across a column. */
  direction: 'HORIZONTAL' | 'VERTICAL'
}

export type PaddingSide = 'top' | 'right' | 'bottom' | 'left'

export interface AutoLayoutHover {
  nodeId: NodeId
  kind: 'padding' | 'padding-value' | 'spacing' | 'spacing-value' | 'children' | 'frame'
  /** Of the gap or the child. */
  index?: number
  /** Of the padding. */
  side?: PaddingSide
}

export interface RemoteCursor {
  x: number
  y: number
  color: Rgb
  name?: string
  selection?: NodeId[]
}

/** Selection marks for work on artwork: two tones, which read on any image, and no labels. */
export interface SelectionTheme {
  inner: Rgb
  outer: Rgb
}

export interface RulerTheme {
  background: Color
  tick: Color
  text: Color
  label: Color
}
