/*
 * Turns the layout stored for one layer of an instance into changes for the matching node. Size
 * and transform become a placement first, which needs the node's current box wherever the entry
 * has no size. That placement is then written twice, as node fields and as the derived layout,
 * next to text metrics, strokes, glyphs and paths. Undefined values are dropped at the end, so an
 * absent field leaves the node as it is.
 */
import { Matrix3 } from '../../../document/geometry/matrix3'
import { isUpright, nodeLocalMatrix } from '../../../document/geometry/node-transform'
import { definedEntries, isEmpty, pickKeys } from '../../../document/records/plain-data'
import type { Point } from '../../../document/records/point'
import type { NodeChanges, NodeFields } from '../../../document/records/scene-node'
import type { Blobs, NodeChange } from '../../kiwi/node-change'
import type { KiwiVector } from '../../kiwi/values'
import { importFillGeometry, importGeometryPaths } from '../import/geometry-fields'
import { importDerivedGlyphs } from '../import/text-fields'
import { nonEmpty } from '../values/non-empty'
import { decomposeFigTransform } from '../values/transform'
import { textMetricProps } from './symbol-override-props'

/**
 * The geometry that a file stores for a node inside an instance as it was laid out. What an entry
 * lacks is the same as in the component.
 */
export function derivedSymbolUpdates(
  entry: NodeChange,
  node: NodeFields,
  blobs: Blobs,
): NodeChanges {
  const { size, transform, strokeWeight: weight } = entry
  const placement: NodeChanges = size ? { width: size.x, height: size.y } : {}
  if (transform) {
    const currentSize = { x: node.width, y: node.height }
    const decomposed = decomposeFigTransform({ size: size ?? currentSize, transform })
    Object.assign(placement, pickKeys(decomposed, ['x', 'y', 'rotation', 'flipX', 'flipY']))
  } else if (size && !isUpright(node)) {
    Object.assign(placement, resizedPosition(node, size))
  }
  // Rotation and flips stay out of the derived layout. Earlier derived values survive unless this
  // entry has the same field.
  const derivedLayout = definedEntries(pickKeys(placement, ['x', 'y', 'width', 'height']))
  return definedEntries({
    ...textMetricProps(entry, node),
    strokes:
      weight === undefined ? undefined : node.strokes.map((stroke) => ({ ...stroke, weight })),
    figmaDerivedTextGlyphs: nonEmpty(importDerivedGlyphs(entry.derivedTextData, blobs)),
    ...placement,
    figmaDerivedLayout: isEmpty(derivedLayout)
      ? undefined
      : { ...node.figmaDerivedLayout, ...derivedLayout },
    fillGeometry: nonEmpty(importFillGeometry(entry, blobs, node.vectorNetwork)),
    strokeGeometry: nonEmpty(importGeometryPaths(entry.strokeGeometry, blobs)),
  })
}

/** Rotation applies about the center, so a rotated node's `x` and `y` change with its size. */
function resizedPosition(node: NodeFields, size: KiwiVector): Point {
  // The old matrix keeps the local origin in place. A 100×20 node at (0, 0) whose local x axis
  // points down has that corner at (60, -40). Widened to 200, its center maps to (50, 60), so the
  // result is (-50, 50).
  const center = Matrix3.mapPoint(nodeLocalMatrix(node), { x: size.x / 2, y: size.y / 2 })
  return { x: center.x - size.x / 2, y: center.y - size.y / 2 }
}
