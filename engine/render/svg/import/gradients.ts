/*
 * Reads an SVG's gradients into a map by id, then turns an entry into a fill paint or a single
 * color. A shape's paint text is first split into a gradient id and a fallback color; the id
 * selects the map entry that the paint is built from. Coordinates stay in the gradient's own units
 * until a paint is built, when matrices carry them into the unit box of the shape's network.
 * Reading charges the shared import budget, which throws once it is used up.
 */
import { hasArea } from '../../../document/geometry/bounds'
import { Matrix3 } from '../../../document/geometry/matrix3'
import { clamp } from '../../../document/records/clamp'
import type { Color } from '../../../document/records/color'
import type { FillPaint, Transform2x3 } from '../../../document/records/paint'
import type { BoundsRect, Size } from '../../../document/records/point'
import { mapGradientLine } from '../linear-gradient-line'
import type { ImportBudget } from './import-budget'
import { parseColor } from './parse-color'
import { styleProperties } from './style-properties'
import { transformListMatrix } from './transform-list'
import { descendantsNamed, normalizedDiagonal, referencedId, resolveLength } from './xml-elements'

/** The cost to the import budget of reading or copying a stop, in characters. */
export const STOP_COST = 16
/**
 * Group 1 is the quote, which must recur before the bracket, group 2 the id and group 3 the rest,
 * so "url( '#g' ) #000" gives "g" and " #000".
 */
const URL_PAINT = /^url\(\s*(["']?)#([^\s)"']+)\1\s*\)(.*)$/i

/**
 * Coordinates precede `transform`. Both the line and the circle are filled in whatever the kind,
 * and `kind` tells which of them counts.
 */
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

interface GradientContext {
  /** What percentages in user space are relative to. */
  viewport: Size
  /**
   * Stands for "currentColor" in a stop that has no "color" property.
   */
  defaultColor: string
  budget: ImportBudget
}

/** The document's gradients by id. */
export function collectGradients(
  root: Element,
  context: GradientContext,
): Map<string, SvgGradient> {
  // The map must be complete before a gradient is read, since an `href` may point forward. A
  // radial gradient replaces a linear one of the same id.
  const elements = new Map<string, Element>()
  for (const name of ['linearGradient', 'radialGradient'])
    for (const element of descendantsNamed(root, name)) {
      const id = element.getAttribute('id')
      if (id) elements.set(id, element)
    }
  return new Map(
    Array.from(elements, ([id, element]) => [id, readGradient(element, elements, context)]),
  )
}

function readGradient(
  element: Element,
  elements: ReadonlyMap<string, Element>,
  { viewport, defaultColor, budget }: GradientContext,
): SvgGradient {
  const sources = withReferenced(element, elements, budget)
  // The nearest source that has the attribute wins, even if its value is empty.
  const attribute = (name: string) =>
    sources.find((source) => source.hasAttribute(name))?.getAttribute(name) ?? null
  const transform = attribute('gradientTransform')
  // Gradients that share a transform through `href` each parse it again, so each pays for it.
  budget.spend(transform?.length ?? 0)
  const inUserSpace = attribute('gradientUnits') === 'userSpaceOnUse'
  // In box units the whole is 1, so the default x2 is 1; in a user space 200 wide it is 200.
  const { width, height } = inUserSpace ? viewport : { width: 1, height: 1 }
  const length = (name: string, whole: number, defaultFraction: number) =>
    resolveLength(attribute(name), whole, defaultFraction * whole)
  // Stops are not mixed: the first source that has any provides the whole list.
  const stops = sources.map((source) => descendantsNamed(source, 'stop'))
  return {
    kind: element.localName === 'linearGradient' ? 'linear' : 'radial',
    units: inUserSpace ? 'userSpaceOnUse' : 'objectBoundingBox',
    transform: transformListMatrix(transform),
    stops: readStops(stops.find(({ length }) => length > 0) ?? [], defaultColor, budget),
    x1: length('x1', width, 0),
    y1: length('y1', height, 0),
    x2: length('x2', width, 1),
    y2: length('y2', height, 0),
    cx: length('cx', width, 0.5),
    cy: length('cy', height, 0.5),
    r: length('r', normalizedDiagonal({ width, height }), 0.5),
  }
}

/** The gradient, then those that its `href` leads to: they provide what it lacks. */
function withReferenced(
  gradient: Element,
  elements: ReadonlyMap<string, Element>,
  budget: ImportBudget,
): Element[] {
  const sources = new Set<Element>()
  let next: Element | undefined = gradient
  // The set keeps the nearest source first and ends cycles: a gradient "a" that leads to "b" and
  // back gives a, b.
  while (next && !sources.has(next)) {
    // Nested gradients scan the same descendants again.
    budget.spend((1 + descendantsNamed(next, '*').length) * STOP_COST)
    sources.add(next)
    // Empty ids are not in the map, so a gradient without a reference ends the chain.
    next = elements.get(referencedId(next) ?? '')
  }
  return [...sources]
}

function readStops(
  elements: readonly Element[],
  defaultColor: string,
  budget: ImportBudget,
): SvgGradient['stops'] {
  // Carried from stop to stop, so the order matters: offsets 0.2, 0.8 and 0.5 become 0.2, 0.8 and
  // 0.8.
  let previousOffset = 0
  return elements.map((element) => {
    budget.spend(element.getAttribute('style')?.length ?? 0)
    const property = styleProperties(element)
    const text = property('stop-color')?.trim() ?? '#000000'
    const isCurrentColor = text.toLowerCase() === 'currentcolor'
    const color = parseColor(isCurrentColor ? (property('color') ?? defaultColor) : text)
    previousOffset = clamp(resolveLength(element.getAttribute('offset'), 1), previousOffset, 1)
    // The two alphas multiply: a color with alpha 0.5 and a stop opacity of 50% give 0.25.
    const alpha = clamp(resolveLength(property('stop-opacity'), 1, 1), 0, 1)
    return { offset: previousOffset, color: { ...color, a: color.a * alpha } }
  })
}

/** A paint such as "url(#sky) red" names a gradient and a color to use without it. */
export function splitPaint(paint: string): { gradientId?: string; color: string } {
  // Without a match both parts are undefined and the whole text is the color. For "url(#sky)"
  // alone the color is that text too, which parses to black.
  const [, , gradientId, fallback] = URL_PAINT.exec(paint) ?? []
  return { gradientId, color: fallback?.trim() || paint }
}

/** The color that stands for the gradient where only one is possible. */
export function mostOpaqueColor(gradient: SvgGradient | undefined): Color | undefined {
  const colors = gradient?.stops.map(({ color }) => color) ?? []
  // Sorts a copy, as drawing needs the stops in order. The sort is stable, so the earliest of
  // equally opaque stops wins.
  return colors.toSorted((first, second) => second.a - first.a)[0]
}

/**
 * `userToNetwork` maps the shape's own coordinates, in which it has `userBounds`, to those of its
 * network, in which it has `bounds`.
 */
export function gradientFill(
  gradient: SvgGradient,
  userToNetwork: Matrix3,
  userBounds: BoundsRect,
  bounds: BoundsRect,
): FillPaint | null {
  // The box's width and height are divisors below. On null the caller falls back to the plain
  // color.
  const [firstStop] = gradient.stops
  if (!firstStop || !hasArea(bounds)) return null
  // With user bounds at x 10 and 100 wide, a box coordinate of 0.5 becomes 60.
  const unitsToUser =
    gradient.units === 'userSpaceOnUse'
      ? Matrix3.identity()
      : Matrix3.multiply(
          Matrix3.translated(userBounds.x, userBounds.y),
          Matrix3.scaled(userBounds.width, userBounds.height),
        )
  // The rightmost matrix applies first: the gradient's own transform, its units, the way to the
  // network, then the shift of the box's corner to the origin.
  const toBox = Matrix3.multiply(
    Matrix3.translated(-bounds.x, -bounds.y),
    userToNetwork,
    unitsToUser,
    gradient.transform,
  )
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
  // The second column is the first turned by 90 degrees. In a box of 100 by 50, a line from (0, 0)
  // to (100, 50) has dx 1 and dy 1, which gives m01 -1 and m11 1.
  return { m00: dx, m01: -dy, m02: start.x / width, m10: dy, m11: dx, m12: start.y / height }
}

/** Maps the circle inscribed in the unit square to the gradient's circle, in the unit box. */
function radialTransform(
  { cx, cy, r }: SvgGradient,
  toBox: Matrix3,
  { width, height }: BoundsRect,
): Transform2x3 {
  // The unit square becomes the square of side 2r around the center, so (0.5, 0.5) lands on (cx,
  // cy). Dividing by the box's size comes last, because `toBox` yields lengths rather than
  // fractions.
  const [m00, m01, m02, m10, m11, m12] = Matrix3.multiply(
    Matrix3.scaled(1 / width, 1 / height),
    toBox,
    Matrix3.translated(cx - r, cy - r),
    Matrix3.scaled(2 * r, 2 * r),
  )
  return { m00, m01, m02, m10, m11, m12 }
}
