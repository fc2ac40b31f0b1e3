import type { Path } from 'canvaskit-wasm'
import type { Matrix3 } from '../../document/geometry/matrix3'
import { clamp } from '../../document/records/clamp'
import { DEFAULT_MITER_LIMIT } from '../../document/records/paint'
import type { BooleanOperation } from '../../document/records/scene-node'
import type { WindingRule } from '../../document/records/vector-network'
import { type Own, withOwned } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import type { PaintContext } from '../paint/paint-context'
import { buildPath } from '../paths/path-sink'

const PATH_OPS = {
  UNION: 'Union',
  SUBTRACT: 'Difference',
  INTERSECT: 'Intersect',
  EXCLUDE: 'XOR',
} as const
/** An outline may be off by 0.25 / precision, which at precision 1 squares a tiny circle. */
const UNIT_WIDTH_PRECISION = 16
const MAX_PRECISION = 64

/** Pasted data can hold any width, and path operations hang on a stroke far wider than this. */
const MAX_STROKE_WIDTH = 1e6

export type OutlineContext = Pick<PaintContext, 'graphicsLibrary' | 'paths' | 'text' | 'graph'>

/** Functions that take a scope return paths that belong to it, or to a cache: never delete them. */
export interface OutlineScope extends OutlineContext {
  readonly own: Own
}

/** Deletes all paths made by `build`, and returns a copy of its result for the caller to delete. */
export function buildOutline(
  context: OutlineContext,
  build: (scope: OutlineScope) => Path | null,
): Path | null {
  return withOwned((own) => build({ ...context, own })?.copy() ?? null)
}

export function windingRuleOf(library: GraphicsLibrary, path: Path): WindingRule {
  return path.getFillType() === library.FillType.EvenOdd ? 'EVENODD' : 'NONZERO'
}

export function transformPath(scope: OutlineScope, path: Path, matrix: Matrix3): Path {
  const library = scope.graphicsLibrary
  // A builder does not take over the fill type of a path that is added to it.
  const rule = windingRuleOf(library, path)
  return scope.own(buildPath(library, (builder) => builder.addPath(path, matrix), rule))
}

/** The area of a centered stroke with butt caps and miter joins. */
export function outlineStroke(scope: OutlineScope, path: Path, width: number): Path | null {
  const { StrokeCap, StrokeJoin } = scope.graphicsLibrary
  return scope.own(
    path.makeStroked({
      width: Math.min(width, MAX_STROKE_WIDTH),
      cap: StrokeCap.Butt,
      join: StrokeJoin.Miter,
      miter_limit: DEFAULT_MITER_LIMIT,
      precision: clamp(UNIT_WIDTH_PRECISION / width, 1, MAX_PRECISION),
    }),
  )
}

/** Combines each further path into the first. Null without paths and when an operation fails. */
export function combinePaths(
  { graphicsLibrary: library, own }: OutlineScope,
  [first, ...rest]: readonly Path[],
  operation: BooleanOperation,
): Path | null {
  const pathOp = library.PathOp[PATH_OPS[operation]]
  return rest.reduce<Path | null>(
    (result, operand) => result && own(library.Path.MakeFromOp(result, operand, pathOp)),
    first ?? null,
  )
}

/** The area that the paths cover, each under its own fill rule. Null when one of them is null. */
export function unitePaths(scope: OutlineScope, paths: readonly (Path | null)[]): Path | null {
  if (paths.length <= 1) return paths[0] ?? null
  // The halves are united first: adding paths one by one to a growing result would be quadratic.
  const middle = paths.length >> 1
  const lower = unitePaths(scope, paths.slice(0, middle))
  const upper = lower && unitePaths(scope, paths.slice(middle))
  return lower && upper && combinePaths(scope, [lower, upper], 'UNION')
}
