/*
 * Answers the geometric questions that the item builders share: which dimension is main or cross,
 * how much room padding and borders take, and how long the content is. The functions work on the
 * fields of the nodes they get, except that resolving the direction also searches the graph. The
 * gap rule feeds both the library's styles and the check whether derived lengths still fit, so the
 * two must keep agreeing.
 */
import { closestNode } from '../../document/graph/traversal'
import type { LayoutSizing } from '../../document/records/layout-fields'
import type { NodeLookup, SceneNode } from '../../document/records/scene-node'

/**
 * The names double as keys of nodes and styles, which lets callers loop over both axes.
 */
export const DIMENSIONS = ['width', 'height'] as const
export type Dimension = (typeof DIMENSIONS)[number]
export type ResolvedDirection = 'LTR' | 'RTL'

const LENGTH_TOLERANCE = 0.001

/**
 * Sums of fractional lengths are rarely exact. 99.9995 counts as 100, while 99.99 does not.
 */
export function isSameLength(a: number, b: number): boolean {
  return Math.abs(a - b) <= LENGTH_TOLERANCE
}

/**
 * Every mode other than HORIZONTAL counts as vertical here, GRID included.
 */
export function mainDimension(frame: SceneNode): Dimension {
  return frame.layoutMode === 'HORIZONTAL' ? 'width' : 'height'
}

export function crossDimension(frame: SceneNode): Dimension {
  return frame.layoutMode === 'HORIZONTAL' ? 'height' : 'width'
}

export function sizingAlong(frame: SceneNode, dimension: Dimension): LayoutSizing {
  return dimension === mainDimension(frame) ? frame.primaryAxisSizing : frame.counterAxisSizing
}

/** The frame's padding on each side, plus its border where that takes space. */
export function paddingOf(frame: SceneNode): Record<'top' | 'right' | 'bottom' | 'left', number> {
  const border = borderInLayout(frame)
  return {
    top: frame.paddingTop + border.top,
    right: frame.paddingRight + border.right,
    bottom: frame.paddingBottom + border.bottom,
    left: frame.paddingLeft + border.left,
  }
}

function borderInLayout(frame: SceneNode): ReturnType<typeof paddingOf> {
  const weights = frame.strokes.flatMap(({ visible, weight }) => (visible ? weight : []))
  // Without a visible stroke even independent side weights take no space. Returning here also
  // keeps Math.max below from getting an empty list, for which it gives -Infinity.
  if (!frame.strokesIncludedInLayout || weights.length === 0)
    return { top: 0, right: 0, bottom: 0, left: 0 }
  if (frame.independentStrokeWeights) {
    return {
      top: frame.borderTopWeight,
      right: frame.borderRightWeight,
      bottom: frame.borderBottomWeight,
      left: frame.borderLeftWeight,
    }
  }
  // Strokes overlap instead of adding up: weights 2 and 4 take 4 on each side.
  const weight = Math.max(...weights)
  return { top: weight, right: weight, bottom: weight, left: weight }
}

export function paddingAlong(frame: SceneNode, dimension: Dimension): number {
  const { top, right, bottom, left } = paddingOf(frame)
  return dimension === 'width' ? left + right : top + bottom
}

/**
 * With SPACE_BETWEEN the leftover space forms the gaps, so itemSpacing must not count as well.
 */
export function mainGap(frame: SceneNode): number {
  return frame.primaryAxisAlign === 'SPACE_BETWEEN' ? 0 : frame.itemSpacing
}

/** The main length that a flex frame needs for children of these lengths. */
export function mainContentLength(frame: SceneNode, childLengths: readonly number[]): number {
  // The lower bound of 0 keeps a frame without children from subtracting a gap. Lengths 30 and 50
  // with a gap of 8 and padding 10 on both ends need 20 + 80 + 8 = 108.
  const gaps = mainGap(frame) * Math.max(0, childLengths.length - 1)
  const childTotal = childLengths.reduce((sum, length) => sum + length, 0)
  return paddingAlong(frame, mainDimension(frame)) + childTotal + gaps
}

export function isStretched({ layoutAlignSelf }: SceneNode, parent: SceneNode): boolean {
  return (layoutAlignSelf === 'AUTO' ? parent.counterAxisAlign : layoutAlignSelf) === 'STRETCH'
}

/**
 * If no node with an explicit direction is found, the result is LTR.
 */
export function resolveLayoutDirection(graph: NodeLookup, frame: SceneNode): ResolvedDirection {
  const decider = closestNode(graph, frame.id, (node) => node.layoutDirection !== 'AUTO')
  return decider?.layoutDirection === 'RTL' ? 'RTL' : 'LTR'
}
