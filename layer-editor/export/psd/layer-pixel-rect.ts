import { transformBounds } from '../../../engine/document/geometry/bounds'
import { absoluteTransform } from '../../../engine/document/geometry/node-transform'
import { effectOutsets, strokeOutset } from '../../../engine/document/geometry/outsets'
import type { BoundsRect } from '../../../engine/document/records/point'
import type { NodeLookup, SceneNode } from '../../../engine/document/records/scene-node'

/** Keeps a rotation's rounding noise from adding a row or column. */
const EPSILON = 1e-6

/**
 * The canvas pixels that a layer's box, strokes and effects touch. A PSD places layers on whole
 * pixels, so an image that began at a fraction of one would be shifted against the composite.
 */
export function layerPixelRect(node: SceneNode, graph: NodeLookup): BoundsRect {
  // Added before the transform, or a rotated stroke would lose its corners.
  const stroke = strokeOutset(node.strokes)
  const box = {
    minX: -stroke,
    minY: -stroke,
    maxX: node.width + stroke,
    maxY: node.height + stroke,
  }
  const { minX, minY, maxX, maxY } = transformBounds(absoluteTransform(node, graph), box)
  const { left, right, top, bottom } = effectOutsets(node.effects)
  const outset = Math.max(left, right, top, bottom)
  const [x, width] = pixelSpan(minX - outset, maxX + outset)
  const [y, height] = pixelSpan(minY - outset, maxY + outset)
  return { x, y, width, height }
}

function pixelSpan(min: number, max: number): [start: number, length: number] {
  const start = Math.floor(min + EPSILON)
  return [start, max > min ? Math.ceil(max - EPSILON) - start : 0]
}
