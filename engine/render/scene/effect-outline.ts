/*
 * Supplies the shape that shadows and background blurs follow, either as a path or as a clip. A
 * boolean operation uses the combination of its children, any other node its own shape.
 */
import type { Canvas, Path } from 'canvaskit-wasm'
import type { SceneNode } from '../../document/records/scene-node'
import { deleteAfter } from '../library/deletion'
import { booleanResultPath } from '../outline/outline-paths'
import type { PaintContext } from '../paint/paint-context'
import { clipNodeShape, makeSpreadShapePath, spreadAndMovePath } from '../paths/node-shape'

/** The outline that effects follow, grown by `spread` and moved by (dx, dy). The caller deletes it. */
export function makeEffectOutline(
  context: PaintContext,
  node: SceneNode,
  spread: number,
  dx = 0,
  dy = 0,
): Path {
  const { graphicsLibrary: library } = context
  // A boolean operation without a result falls back to the shape of the node itself. With one, the
  // unspread path is deleted as soon as the moved copy exists.
  const result = node.type === 'BOOLEAN_OPERATION' ? booleanResultPath(context, node) : null
  return result
    ? deleteAfter(result, () => spreadAndMovePath(library, result, spread, dx, dy))
    : makeSpreadShapePath(library, node, spread, dx, dy)
}

/**
 * The clip lasts until the canvas is restored, so callers save it first.
 */
export function clipEffectOutline(context: PaintContext, canvas: Canvas, node: SceneNode): void {
  const { graphicsLibrary: library } = context
  if (node.type !== 'BOOLEAN_OPERATION') clipNodeShape(library, canvas, node)
  else {
    // The clip stays in force after its path is deleted.
    deleteAfter(makeEffectOutline(context, node, 0), (path) =>
      canvas.clipPath(path, library.ClipOp.Intersect, true),
    )
  }
}
