import svgpath from 'svgpath'
import { parseXml } from '#xml-parser'
import { boundsOfRects, hasArea } from '../../../document/geometry/bounds'
import { Matrix3 } from '../../../document/geometry/matrix3'
import { vectorNetworkBounds } from '../../../document/geometry/path-bounds'
import type { Color } from '../../../document/records/color'
import type { FillPaint, NodeStroke, StrokeCap, StrokeJoin } from '../../../document/records/paint'
import type { BoundsRect, Size } from '../../../document/records/point'
import {
  transformVectorNetwork,
  type VectorNetwork,
} from '../../../document/records/vector-network'
import { pathDataToVectorNetwork } from '../../paths/parse-path-data'
import { collectShapes, type SvgShape } from './collect-shapes'
import {
  collectGradients,
  gradientFill,
  mostOpaqueColor,
  STOP_COST,
  type SvgGradient,
  splitPaint,
} from './gradients'
import { ImportBudget, SvgTooComplexError } from './import-budget'
import { parseColor } from './parse-color'
import { stripLeadingZeros } from './strip-leading-zeros'
import { transformListMatrix } from './transform-list'
import { fitMatrix, readViewport, type SvgFit } from './viewport'

export interface SvgPath {
  vectorNetwork: VectorNetwork
  fills: FillPaint[]
  strokes: NodeStroke[]
}

export interface SvgImportResult extends Size {
  /** The paths in document order, in the coordinates of the SVG's size. */
  paths: SvgPath[]
  /** The bounds of the paths that have an area; all zero when none has. */
  contentBounds: BoundsRect
}

interface ImportContext {
  fit: SvgFit
  gradients: ReadonlyMap<string, SvgGradient>
  defaultColor: string
  budget: ImportBudget
}

const STROKE_CAPS = new Map<string, StrokeCap>([
  ['round', 'ROUND'],
  ['square', 'SQUARE'],
])
/** A closed point, such as "M5 5z", has caps, but in a vector network only segments have them. */
const CLOSED_POINT = /M([-+.e\d\s]+)(?=z)/gi
const STROKE_JOINS = new Map<string, StrokeJoin>([
  ['round', 'ROUND'],
  ['bevel', 'BEVEL'],
])

/**
 * Reads the shapes of an SVG file; null when it is malformed, too complex, out of range or has none.
 * `defaultColor` stands for "currentColor". Text, images, style sheets, clipping, masks, filters and
 * partial opacity, except that of a color, are not imported.
 */
export function parseSvg(text: string, { defaultColor = '#000000' } = {}): SvgImportResult | null {
  const root = parseXml(text)
  try {
    return root && readSvg(root, defaultColor, new ImportBudget(text.length))
  } catch (error) {
    if (error instanceof SvgTooComplexError) return null
    throw error
  }
}

function readSvg(
  root: Element,
  defaultColor: string,
  budget: ImportBudget,
): SvgImportResult | null {
  const { size, fit } = readViewport(root)
  const shapes = collectShapes(root, fit.space, budget)
  if (shapes.length === 0) return null
  const gradients = collectGradients(root, { viewport: fit.space, defaultColor, budget })
  const context = { fit, gradients, defaultColor, budget }
  // A file without any paint would be invisible.
  const hasPaint = shapes.some(({ fill, stroke }) => fill !== null || stroke !== null)
  const paths = shapes.map((shape) =>
    toPath(context, hasPaint ? shape : { ...shape, fill: 'currentColor' }),
  )
  const bounds = paths.map(({ vectorNetwork }) => vectorNetworkBounds(vectorNetwork))
  if (![size, ...bounds, ...paths.flatMap(paintMeasures)].every(isInRange)) return null
  return { ...size, paths, contentBounds: boundsOfRects(bounds.filter(hasArea)) }
}

function paintMeasures({ fills, strokes }: SvgPath): object[] {
  return [
    ...fills.flatMap(({ gradientTransform }) => gradientTransform ?? []),
    ...strokes.map(({ weight }) => ({ weight })),
  ]
}

/** Drawing and saved files use 32-bit floats, in which a larger number is infinite. */
function isInRange(measures: object): boolean {
  return Object.values(measures).every((value) => Number.isFinite(Math.fround(value)))
}

function toPath(context: ImportContext, shape: SvgShape): SvgPath {
  const transform = transformListMatrix(shape.transform)
  const matrix = Matrix3.multiply(fitMatrix(context.fit), transform)
  // Rewriting drops everything from the first error on, as SVG viewers do.
  const data = svgpath(stripLeadingZeros(shape.d)).abs().unshort().unarc().toString()
  const userNetwork = pathDataToVectorNetwork(
    STROKE_CAPS.has(shape.strokeCap) ? data.replace(CLOSED_POINT, 'M$1L$1') : data,
    shape.fillRule,
  )
  const vectorNetwork = transformVectorNetwork(matrix, userNetwork)
  return {
    vectorNetwork,
    fills: fillsOf(context, shape.fill, matrix, userNetwork, vectorNetwork),
    strokes: strokesOf(context, shape, transform),
  }
}

function fillsOf(
  context: ImportContext,
  fill: string | null,
  matrix: Matrix3,
  userNetwork: VectorNetwork,
  network: VectorNetwork,
): FillPaint[] {
  if (fill === null) return []
  const { gradientId, color } = splitPaint(fill)
  const gradient = findGradient(context, gradientId)
  if (gradient) {
    const [userBounds, bounds] = [userNetwork, network].map(vectorNetworkBounds)
    const paint = gradientFill(gradient, matrix, userBounds!, bounds!)
    if (paint) return [paint]
  }
  if (color.toLowerCase() === 'none') return []
  return [{ type: 'SOLID', ...colorAndOpacity(readColor(context, color)), visible: true }]
}

function strokesOf(context: ImportContext, shape: SvgShape, transform: Matrix3): NodeStroke[] {
  if (shape.stroke === null) return []
  const { gradientId, color: fallback } = splitPaint(shape.stroke)
  const gradientColor = mostOpaqueColor(findGradient(context, gradientId))
  if (!gradientColor && fallback.toLowerCase() === 'none') return []
  const [a, c, , b, d] = transform
  // A stroke has one weight, so an uneven scale counts with its geometric mean.
  const scale = Math.sqrt(Math.abs(a * d - b * c))
  return [
    {
      ...colorAndOpacity(gradientColor ?? readColor(context, fallback)),
      weight: shape.strokeWidth * scale * Math.min(context.fit.scaleX, context.fit.scaleY),
      visible: true,
      align: 'CENTER',
      cap: STROKE_CAPS.get(shape.strokeCap) ?? 'NONE',
      join: STROKE_JOINS.get(shape.strokeJoin) ?? 'MITER',
    },
  ]
}

/** Spends what reading the gradient's stops once costs. */
function findGradient(
  { gradients, budget }: ImportContext,
  id: string | undefined,
): SvgGradient | undefined {
  const gradient = gradients.get(id ?? '')
  budget.spend((gradient?.stops.length ?? 0) * STOP_COST)
  return gradient
}

function readColor(context: ImportContext, text: string): Color {
  return parseColor(text.toLowerCase() === 'currentcolor' ? context.defaultColor : text)
}

/** Drawing ignores the alpha of a fill's or stroke's color, so it becomes the opacity. */
function colorAndOpacity(color: Color): { color: Color; opacity: number } {
  return { color: { ...color, a: 1 }, opacity: color.a }
}
