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
  /** The angle in degrees. */
  angle: number
}

export interface LayoutInsertIndicator {
  parentId: NodeId
  /** The insertion index among the parent's children, not counting the moved ones. */
  index: number
  x: number
  y: number
  length: number
  /** The line's own direction: "VERTICAL" across a row, "HORIZONTAL" across a column. */
  direction: 'HORIZONTAL' | 'VERTICAL'
  /** By how many degrees the parent rotates the line about its start. */
  rotation: number
}

export type PaddingSide = 'top' | 'right' | 'bottom' | 'left'

export interface AutoLayoutHover {
  nodeId: NodeId
  kind: 'padding' | 'padding-value' | 'spacing' | 'spacing-value' | 'children' | 'frame'
  /** The index of the hovered gap or child. */
  index?: number
  /** The side of the hovered padding. */
  side?: PaddingSide
}

export interface RemoteCursor {
  x: number
  y: number
  color: Rgb
  name?: string
  selection?: NodeId[]
}

/** Selection marks for editing artwork: two tones, visible on any image, and no labels. */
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
