/*
 * Paints a boolean operation as one combined path. The path is borrowed by the fill loop and then
 * the stroke loop, so strokes lie over fills, and it is deleted once both are done.
 */
import type { Canvas, Path } from 'canvaskit-wasm'
import type { SceneNode } from '../../document/records/scene-node'
import { deleteAfter } from '../library/deletion'
import { booleanResultPath } from '../outline/outline-paths'
import { forEachFill } from '../paint/fills'
import type { PaintContext } from '../paint/paint-context'
import { withDash } from '../paint/stroke-paint'
import { forEachStroke } from './strokes'

/** Fills and strokes the combination of the node's children. */
export function renderBooleanOperation(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
): void {
  // Without a result path nothing is drawn. The path lives in the WebAssembly heap, which garbage
  // collection doesn't free, so it must not be kept beyond the callback.
  const path = booleanResultPath(context, node)
  if (path) deleteAfter(path, () => drawResult(context, canvas, node, path))
}

/** Fills and strokes the path. Strokes are centered, whatever their alignment. */
function drawResult(context: PaintContext, canvas: Canvas, node: SceneNode, path: Path): void {
  const { fillPaint, strokePaint } = context.paints
  forEachFill(context, canvas, node, node.fills, () => canvas.drawPath(path, fillPaint))
  // The outline is stroked without a clip: a weight of 4 puts 2 on either side of it.
  forEachStroke(context, node, ({ dashPattern }) =>
    withDash(context.graphicsLibrary, strokePaint, dashPattern, 0, () =>
      canvas.drawPath(path, strokePaint),
    ),
  )
}
