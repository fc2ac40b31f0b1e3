import type { Canvas, Path } from 'canvaskit-wasm'
import type { SceneNode } from '../../document/records/scene-node'
import { forEachFill } from '../paint/fills'
import type { PaintContext } from '../paint/paint-context'
import { withDash } from '../paint/stroke-paint'
import { getFillGeometry } from '../paths/path-cache'
import { forEachStroke } from './strokes'

/** Draws the result that is stored with the node as its fill geometry. */
export function renderBooleanOperation(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
): void {
  for (const path of getFillGeometry(context.paths, node) ?? [])
    drawResult(context, canvas, node, path)
}

/** Strokes are always centered. */
function drawResult(context: PaintContext, canvas: Canvas, node: SceneNode, path: Path): void {
  const { fillPaint, strokePaint } = context.paints
  forEachFill(context, canvas, node, node.fills, () => canvas.drawPath(path, fillPaint))
  forEachStroke(context, node, ({ dashPattern }) =>
    withDash(context.graphicsLibrary, strokePaint, dashPattern, 0, () =>
      canvas.drawPath(path, strokePaint),
    ),
  )
}
