import { transformBounds } from '../../../engine/document/geometry/bounds'
import { absoluteTransform } from '../../../engine/document/geometry/node-transform'
import type { BoundsRect } from '../../../engine/document/records/point'
import type { NodeLookup, SceneNode } from '../../../engine/document/records/scene-node'
import { drawnBounds } from '../../../engine/render/export/drawn-bounds'
import type { TextResources } from '../../../engine/render/text/text-resources'

/** Keeps a rotation's rounding noise from adding a row or column. */
const EPSILON = 1e-6

/**
 * The whole-pixel bounds of a layer's box and everything it draws. A PSD places layers on whole
 * pixels, so an image with a fractional origin would be shifted against the composite.
 */
export function layerPixelRect(
  text: TextResources,
  node: SceneNode,
  graph: NodeLookup,
): BoundsRect {
  const { minX, minY, maxX, maxY } = transformBounds(
    absoluteTransform(node, graph),
    drawnBounds(text, node),
  )
  const [x, width] = pixelSpan(minX, maxX)
  const [y, height] = pixelSpan(minY, maxY)
  return { x, y, width, height }
}

function pixelSpan(min: number, max: number): [start: number, length: number] {
  const start = Math.floor(min + EPSILON)
  return [start, max > min ? Math.ceil(max - EPSILON) - start : 0]
}
