import type {
  Canvas,
  StrokeCap as LibraryCap,
  StrokeJoin as LibraryJoin,
  Paint,
  Path,
} from 'canvaskit-wasm'
import type { Rgb } from '../../document/records/color'
import type { NodeStroke, StrokeAlign, StrokeCap, StrokeJoin } from '../../document/records/paint'
import type { Size } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { withSavedCanvas } from '../library/canvas-state'
import { deleteAfter } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { setPaintColor } from './paints'

export function toLibraryCap(library: GraphicsLibrary, cap: StrokeCap | undefined): LibraryCap {
  if (cap === 'ROUND') return library.StrokeCap.Round
  return cap === 'SQUARE' ? library.StrokeCap.Square : library.StrokeCap.Butt
}

export function toLibraryJoin(library: GraphicsLibrary, join: StrokeJoin | undefined): LibraryJoin {
  if (join === 'ROUND') return library.StrokeJoin.Round
  return join === 'BEVEL' ? library.StrokeJoin.Bevel : library.StrokeJoin.Miter
}

/** Sets everything of the stroke on the paint except its dash (see `withDash`). */
export function prepareStrokePaint(
  library: GraphicsLibrary,
  paint: Paint,
  node: SceneNode,
  stroke: NodeStroke,
  color: Rgb,
): void {
  setPaintColor(paint, color, stroke.opacity)
  paint.setStrokeWidth(stroke.weight)
  paint.setStrokeCap(toLibraryCap(library, stroke.cap ?? node.strokeCap))
  paint.setStrokeJoin(toLibraryJoin(library, stroke.join ?? node.strokeJoin))
  paint.setStrokeMiter(node.strokeMiterLimit)
}

/** Runs `draw` with the dash pattern on the paint; an empty pattern leaves the paint solid. */
export function withDash(
  library: GraphicsLibrary,
  paint: Paint,
  pattern: readonly number[] | undefined,
  phase: number,
  draw: () => void,
): void {
  if (pattern?.length) {
    // MakeDash throws on an odd list, and returns null for one with a negative or only zero lengths.
    const intervals = pattern.length % 2 === 0 ? [...pattern] : [...pattern, ...pattern]
    const dash = library.PathEffect.MakeDash(intervals, phase)
    if (dash) deleteAfter(dash, () => paint.setPathEffect(dash))
  }
  try {
    draw()
  } finally {
    if (pattern?.length) paint.setPathEffect(null)
  }
}

/**
 * The library centers every stroke on its path, so for inside and outside strokes `draw` runs at
 * twice the width with the other half clipped away. `makeShape` returns a new path to clip by.
 */
export function drawAlignedStroke(
  library: GraphicsLibrary,
  canvas: Canvas,
  paint: Paint,
  align: StrokeAlign,
  { width, height }: Size,
  makeShape: () => Path,
  draw: () => void,
): void {
  if (align !== 'INSIDE' && align !== 'OUTSIDE') {
    draw()
    return
  }
  const { Intersect, Difference } = library.ClipOp
  const weight = paint.getStrokeWidth()
  withSavedCanvas(canvas, () => {
    if (align === 'OUTSIDE')
      canvas.clipRect([-width, -height, 2 * width, 2 * height], Intersect, true)
    deleteAfter(makeShape(), (shape) =>
      canvas.clipPath(shape, align === 'INSIDE' ? Intersect : Difference, true),
    )
    paint.setStrokeWidth(2 * weight)
    draw()
    paint.setStrokeWidth(weight)
  })
}
