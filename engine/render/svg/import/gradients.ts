import { hasArea } from '../../../document/geometry/bounds'
import { Matrix3 } from '../../../document/geometry/matrix3'
import { clamp } from '../../../document/records/clamp'
import type { Color } from '../../../document/records/color'
import type { FillPaint, Transform2x3 } from '../../../document/records/paint'
import type { BoundsRect } from '../../../document/records/point'
import { mapGradientLine } from '../linear-gradient-line'
import type { ImportBudget } from './import-budget'
import { parseColor } from './parse-color'
import { transformListMatrix } from './transform-list'
import { descendantsNamed, leadingNumber, numberAttribute } from './xml-elements'

/** The cost to the import budget of reading or copying a stop, in characters. */
const STOP_COST = 16
const URL_REFERENCE = /^url\(\s*#([^\s)]+)\s*\)$/

export interface SvgGradient {
  kind: 'linear' | 'radial'
  units: 'userSpaceOnUse' | 'objectBoundingBox'
  transform: Matrix3
  stops: { offset: number; color: Color }[]
  x1: number
  y1: number
  x2: number
  y2: number
  cx: number
  cy: number
  r: number
}

/** The document's gradients by id. */
export function collectGradients(root: Element, budget: ImportBudget): Map<string, SvgGradient> {
  const gradients = new Map<string, SvgGradient>()
  for (const kind of ['linear', 'radial'] as const) {
    for (const element of descendantsNamed(root, `${kind}Gradient`)) {
      const id = element.getAttribute('id')
      if (id) gradients.set(id, readGradient(element, kind, budget))
    }
  }
  return gradients
}

function readGradient(
  element: Element,
  kind: SvgGradient['kind'],
  budget: ImportBudget,
): SvgGradient {
  // Nested gradients scan the same descendants again.
  budget.spend(descendantsNamed(element, '*').length * STOP_COST)
  const inUserSpace = element.getAttribute('gradientUnits') === 'userSpaceOnUse'
  return {
    kind,
    units: inUserSpace ? 'userSpaceOnUse' : 'objectBoundingBox',
    transform: transformListMatrix(inUserSpace ? element.getAttribute('gradientTransform') : null),
    stops: descendantsNamed(element, 'stop')
      .map(readStop)
      .sort((a, b) => a.offset - b.offset),
    x1: lengthAttribute(element, 'x1', 0),
    y1: lengthAttribute(element, 'y1', 0),
    x2: lengthAttribute(element, 'x2', inUserSpace ? 0 : 1),
    y2: lengthAttribute(element, 'y2', 0),
    cx: lengthAttribute(element, 'cx', 0.5),
    cy: lengthAttribute(element, 'cy', 0.5),
    r: lengthAttribute(element, 'r', 0.5),
  }
}

function readStop(stop: Element, index: number): SvgGradient['stops'][number] {
  const color = parseColor(stop.getAttribute('stop-color') ?? '#000000')
  return {
    offset: clamp(lengthAttribute(stop, 'offset', index === 0 ? 0 : 1), 0, 1),
    color: { ...color, a: clamp(numberAttribute(stop, 'stop-opacity', color.a), 0, 1) },
  }
}

/** A number, or a percentage as a fraction. */
function lengthAttribute(element: Element, name: string, fallback: number): number {
  const text = element.getAttribute(name)
  const unit = text?.trim().endsWith('%') ? 100 : 1
  return leadingNumber(text, fallback * unit) / unit
}

/** The gradient that a paint such as "url(#sky)" names. */
export function referencedGradient(
  gradients: ReadonlyMap<string, SvgGradient>,
  paint: string,
  budget: ImportBudget,
): SvgGradient | undefined {
  const gradient = gradients.get(URL_REFERENCE.exec(paint)?.[1] ?? '')
  budget.spend((gradient?.stops.length ?? 0) * STOP_COST)
  return gradient
}

/** `userToNetwork` maps the shape's own coordinates to those of its network and `bounds`. */
export function gradientFill(
  gradient: SvgGradient,
  userToNetwork: Matrix3,
  bounds: BoundsRect,
): FillPaint | null {
  const [firstStop] = gradient.stops
  if (!firstStop || !hasArea(bounds)) return null
  const { x, y, width, height } = bounds
  const toBox =
    gradient.units === 'userSpaceOnUse'
      ? Matrix3.multiply(Matrix3.translated(-x, -y), userToNetwork, gradient.transform)
      : Matrix3.scaled(width, height)
  const isLinear = gradient.kind === 'linear'
  return {
    type: isLinear ? 'GRADIENT_LINEAR' : 'GRADIENT_RADIAL',
    color: { ...firstStop.color },
    opacity: 1,
    visible: true,
    gradientStops: gradient.stops.map(({ color, offset }) => ({
      color: { ...color },
      position: offset,
    })),
    gradientTransform: (isLinear ? linearTransform : radialTransform)(gradient, toBox, bounds),
  }
}

/** Maps (0, 0) to the gradient's start and (1, 0) to its end, in the unit box. */
function linearTransform(
  { x1, y1, x2, y2 }: SvgGradient,
  toBox: Matrix3,
  { width, height }: BoundsRect,
): Transform2x3 {
  const { start, end } = mapGradientLine(toBox, { start: { x: x1, y: y1 }, end: { x: x2, y: y2 } })
  const dx = (end.x - start.x) / width
  const dy = (end.y - start.y) / height
  return { m00: dx, m01: 0 - dy, m02: start.x / width, m10: dy, m11: dx, m12: start.y / height }
}

/** Maps the circle inscribed in the unit square to the gradient's circle, in the unit box. */
function radialTransform(
  { cx, cy, r }: SvgGradient,
  toBox: Matrix3,
  { width, height }: BoundsRect,
): Transform2x3 {
  const [m00, m01, m02, m10, m11, m12] = Matrix3.multiply(
    Matrix3.scaled(1 / width, 1 / height),
    toBox,
    Matrix3.translated(cx - r, cy - r),
    Matrix3.scaled(2 * r, 2 * r),
  )
  return { m00, m01, m02, m10, m11, m12 }
}
