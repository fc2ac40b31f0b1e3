import type { Path, PathBuilder } from 'canvaskit-wasm'
import { clamp } from '../../document/records/clamp'
import type { SceneNode } from '../../document/records/scene-node'
import type { GraphicsLibrary } from '../library/graphics-library'
import { cornerRadii, makeRect } from './corners'
import { buildPath } from './path-sink'

/** Each corner's horizontal and vertical neighbor, clockwise from the top left. */
const NEIGHBORS = [
  [1, 3],
  [0, 2],
  [3, 1],
  [2, 0],
] as const

/** The node's box with corners whose curvature grows gradually. The caller deletes the path. */
export function makeSmoothCornerPath(
  library: GraphicsLibrary,
  node: SceneNode,
  spread = 0,
  dx = 0,
  dy = 0,
): Path {
  const rect = makeRect(node, spread, dx, dy)
  const [left, top, right, bottom] = rect
  const radii = cornerRadii(node).map((radius) => Math.max(0, radius + spread))
  if (right <= left || bottom <= top || radii.every((radius) => radius === 0)) {
    return buildPath(library, (builder) => builder.addRect(rect))
  }
  const budgets = cornerBudgets(radii, right - left, bottom - top)
  const smoothing = clamp(node.cornerSmoothing, 0, 1)
  const corner = (index: number) => smoothCorner(radii[index]!, budgets[index]!, smoothing)
  return buildPath(library, (builder) => {
    builder.moveTo(right - corner(1).length, top)
    appendCorner(builder, corner(1), right, top, 1, 0)
    builder.lineTo(right, bottom - corner(2).length)
    appendCorner(builder, corner(2), right, bottom, 0, 1)
    builder.lineTo(left + corner(3).length, bottom)
    appendCorner(builder, corner(3), left, bottom, -1, 0)
    builder.lineTo(left, top + corner(0).length)
    appendCorner(builder, corner(0), left, top, 0, -1)
    builder.close()
  })
}

/** How much of its two sides each corner may use; larger radii choose first. */
function cornerBudgets(radii: readonly number[], width: number, height: number): number[] {
  if (radii.every((radius) => radius === radii[0])) {
    return radii.map(() => Math.min(width, height) / 2)
  }
  const budgets: number[] = []
  for (const corner of [0, 1, 2, 3].sort((a, b) => radii[b]! - radii[a]!)) {
    const radius = radii[corner]!
    const share = (neighbor: number, side: number) => {
      const total = radius + radii[neighbor]!
      if (total === 0) return 0
      const taken = budgets[neighbor]
      return taken === undefined ? (side * radius) / total : side - taken
    }
    const [horizontal, vertical] = NEIGHBORS[corner]!
    budgets[corner] = Math.min(share(horizontal, width), share(vertical, height))
  }
  return budgets
}

/** A circular arc between two mirrored cubics. Distances are measured from where the corner starts. */
interface SmoothCorner {
  radius: number
  /** How much of each side the corner uses. */
  length: number
  /** The cubic's first control point along the side; the second lies half as far again. */
  handle: number
  /** Where the cubic meets the arc: along the side, and inward from it. */
  arcAlong: number
  arcInward: number
}

function smoothCorner(wantedRadius: number, budget: number, wantedSmoothing: number): SmoothCorner {
  const radius = Math.min(wantedRadius, budget)
  if (radius <= 0) return { radius: 0, length: 0, handle: 0, arcAlong: 0, arcInward: 0 }
  const length = Math.min((1 + wantedSmoothing) * radius, budget)
  const smoothing = Math.min(wantedSmoothing, budget / radius - 1)
  const arcAngle = (Math.PI / 2) * (1 - smoothing)
  const arcSpan = Math.sin(arcAngle / 2) * radius * Math.SQRT2
  const cubicAngle = (Math.PI / 4) * smoothing
  const tangentAlong = radius * Math.tan(cubicAngle / 2) * Math.cos(cubicAngle)
  const arcInward = tangentAlong * Math.tan(cubicAngle)
  const arcAlong = length - arcSpan - arcInward
  return { radius, length, handle: (2 / 3) * (arcAlong - tangentAlong), arcAlong, arcInward }
}

/** Rounds the box corner (x, y), which the clockwise outline approaches in direction (ux, uy). */
function appendCorner(
  builder: PathBuilder,
  corner: SmoothCorner,
  x: number,
  y: number,
  ux: number,
  uy: number,
): void {
  const { radius, length, handle, arcAlong, arcInward } = corner
  if (radius === 0) return
  const at = (along: number, inward: number): [number, number] => [
    x + ux * (along - length) - uy * inward,
    y + uy * (along - length) + ux * inward,
  ]
  builder.cubicTo(...at(handle, 0), ...at(1.5 * handle, 0), ...at(arcAlong, arcInward))
  builder.arcToRotated(radius, radius, 0, true, false, ...at(length - arcInward, length - arcAlong))
  builder.cubicTo(
    ...at(length, length - 1.5 * handle),
    ...at(length, length - handle),
    ...at(length, length),
  )
}
