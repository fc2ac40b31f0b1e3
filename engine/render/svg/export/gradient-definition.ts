/*
 * Converts a gradient fill into a `linearGradient` or `radialGradient` definition and returns its
 * URL. The fill type selects a geometry function, which turns the gradient transform into
 * attributes either in fractions of the node's box or in the node's own units; the stops are built
 * separately, and `define` registers the result in the shared context. Coordinates and
 * `gradientUnits` must come from the same choice of units, or the gradient would be scaled
 * wrongly.
 */
import { Matrix3 } from '../../../document/geometry/matrix3'
import type { FillPaint, GradientStop } from '../../../document/records/paint'
import type { Size } from '../../../document/records/point'
import { toMatrix3 } from '../../paint/shader'
import { roundTo } from '../../paths/write-path-data'
import { mapGradientLine } from '../linear-gradient-line'
import { colorText, opacityValue } from './color-attributes'
import { define, type ExportContext } from './export-context'
import { type Attributes, element, type SvgElement } from './svg-element'

/** In the unit box, four decimals are as precise as a percentage with two. */
const MATRIX_DECIMALS = 4

/**
 * With `inBoxUnits` a geometry may write fractions of the drawn element's bounds; without it, it
 * has to use the node's units.
 */
type GradientGeometry = (transform: Matrix3, size: Size, inBoxUnits: boolean) => Attributes

/** SVG has no diamond or angular gradients; radial ones stand in for them. */
const GEOMETRY_BY_TYPE: Partial<Record<FillPaint['type'], GradientGeometry>> = {
  GRADIENT_LINEAR: linearGeometry,
  GRADIENT_RADIAL: radialGeometry,
  GRADIENT_DIAMOND: radialGeometry,
  GRADIENT_ANGULAR: angularGeometry,
}

/** The URL of the new definition; null when the fill describes no gradient. */
export function defineGradient(
  context: ExportContext,
  size: Size,
  { type, gradientStops, gradientTransform }: FillPaint,
  inBoxUnits: boolean,
): string | null {
  const geometry = GEOMETRY_BY_TYPE[type]
  // Fill types without an entry in the table end here too, as do gradients without stops.
  if (!geometry || !gradientStops?.length || !gradientTransform) return null
  const tag = type === 'GRADIENT_LINEAR' ? 'linearGradient' : 'radialGradient'
  const attributes = geometry(toMatrix3(gradientTransform), size, inBoxUnits)
  const stops = gradientStops.map((stop) => stopElement(context, stop))
  return define(context, 'grad', (id) => element(tag, { id, ...attributes }, stops))
}

/**
 * A fraction of 0.5 becomes "50%".
 */
function percent(fraction: number): string {
  return `${roundTo(fraction * 100)}%`
}

function stopElement(context: ExportContext, { color, position }: GradientStop): SvgElement {
  // The separate opacity is written for sRGB documents; in other color spaces the attribute is
  // left out.
  return element('stop', {
    offset: percent(position),
    'stop-color': colorText(context, color),
    'stop-opacity': context.colorSpace === 'srgb' ? opacityValue(color.a) : undefined,
  })
}

function toNodeSpace(transform: Matrix3, { width, height }: Size): Matrix3 {
  // The transform leads from gradient space to the unit box, and the scaling then stretches that
  // box to the node. In a node of 200 by 100, the unit point (0.5, 0.5) becomes (100, 50).
  return Matrix3.multiply(Matrix3.scaled(width, height), transform)
}

function linearGeometry(transform: Matrix3, size: Size, inBoxUnits: boolean): Attributes {
  const toNode = toNodeSpace(transform, size)
  // In gradient space the line runs from (0, 0) to (1, 0). An identity transform on a node 200
  // wide gives a line from x = 0 to x = 200.
  const line = {
    start: Matrix3.mapPoint(toNode, { x: 0, y: 0 }),
    end: Matrix3.mapPoint(toNode, { x: 1, y: 0 }),
  }
  // When no inverse is available, the line stays in the node's units even if box units were
  // allowed. The three choices below all test this value, so numbers and units cannot diverge.
  const toUnitBox = inBoxUnits && Matrix3.invert(Matrix3.scaled(size.width, size.height))
  const { start, end } = toUnitBox ? mapGradientLine(toUnitBox, line) : line
  const write = toUnitBox ? percent : roundTo
  return {
    x1: write(start.x),
    y1: write(start.y),
    x2: write(end.x),
    y2: write(end.y),
    gradientUnits: toUnitBox ? 'objectBoundingBox' : 'userSpaceOnUse',
  }
}

function radialGeometry(transform: Matrix3, size: Size, inBoxUnits: boolean): Attributes {
  // `Matrix3` is stored row by row, while SVG's `matrix()` lists columns, hence the reordering
  // here and in the next line.
  const [a, c, e, b, d, f] = inBoxUnits ? transform : toNodeSpace(transform, size)
  const values = [a, b, c, d, e, f].map((value) => roundTo(value, MATRIX_DECIMALS))
  // In user space a percentage would refer to the whole document.
  const half = inBoxUnits ? '50%' : 0.5
  // The circle is fixed in gradient space and the matrix gives it its final shape. With an
  // identity transform on a node of 200 by 100, user space gets matrix(200 0 0 100 0 0): an
  // ellipse around (100, 50) with radii of 100 and 50.
  return {
    cx: half,
    cy: half,
    r: half,
    gradientUnits: inBoxUnits ? 'objectBoundingBox' : 'userSpaceOnUse',
    gradientTransform: `matrix(${values.join(' ')})`,
  }
}

function angularGeometry(transform: Matrix3, size: Size): Attributes {
  // Only the center is taken from the transform; its rotation and scale have no effect here. The
  // units are the node's own, so the function needs no `inBoxUnits`.
  const center = Matrix3.mapPoint(toNodeSpace(transform, size), { x: 0.5, y: 0.5 })
  return {
    cx: roundTo(center.x),
    cy: roundTo(center.y),
    r: Math.max(size.width, size.height),
    gradientUnits: 'userSpaceOnUse',
  }
}
