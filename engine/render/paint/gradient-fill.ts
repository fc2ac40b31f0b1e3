/*
 * Turns a gradient fill into a shader and sets it on the shared fill paint. The geometry is laid
 * out in a unit square, which the gradient transform and then the node's size carry into the
 * node's own space. Without stops, a transform or a known gradient type the paint is left
 * untouched and the caller gets false.
 */
import type { Shader } from 'canvaskit-wasm'
import { Matrix3 } from '../../document/geometry/matrix3'
import type { FillPaint } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'
import type { GraphicsLibrary } from '../library/graphics-library'
import type { PaintContext } from './paint-context'
import { adoptShader, toMatrix3 } from './shader'

/** Sets the gradient on the fill paint; false when the fill describes none. */
export function applyGradientFill(
  context: PaintContext,
  fill: FillPaint,
  node: SceneNode,
): boolean {
  return adoptShader(
    context.paints.fillPaint,
    makeGradientShader(context.graphicsLibrary, fill, node),
  )
}

function makeGradientShader(
  library: GraphicsLibrary,
  fill: FillPaint,
  node: SceneNode,
): Shader | null {
  const { gradientStops, gradientTransform } = fill
  if (!gradientStops?.length || !gradientTransform) return null
  const colors = gradientStops.map(({ color }) =>
    library.Color4f(color.r, color.g, color.b, color.a),
  )
  const positions = gradientStops.map(({ position }) => position)
  // The transform applies first, then the node's size. With an identity transform on a 200 by 100
  // node, a linear gradient runs from (0, 0) to (200, 0) and a radial one becomes an ellipse
  // around (100, 50).
  const toNode = Matrix3.multiply(
    Matrix3.scaled(node.width, node.height),
    toMatrix3(gradientTransform),
  )
  const { Clamp } = library.TileMode
  switch (fill.type) {
    case 'GRADIENT_LINEAR': {
      const start = Matrix3.mapPoints(toNode, [0, 0])
      const end = Matrix3.mapPoints(toNode, [1, 0])
      return library.Shader.MakeLinearGradient(start, end, colors, positions, Clamp)
    }
    case 'GRADIENT_RADIAL':
    case 'GRADIENT_DIAMOND':
      return library.Shader.MakeRadialGradient([0.5, 0.5], 0.5, colors, positions, Clamp, toNode)
    case 'GRADIENT_ANGULAR':
      return library.Shader.MakeSweepGradient(0.5, 0.5, colors, positions, Clamp, toNode)
    default:
      return null
  }
}
