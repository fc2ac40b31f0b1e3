import { copyGeometryPaths, scaleGeometryPaths } from '../records/geometry-path'
import { pickKeys } from '../records/plain-data'
import type { BoundsRect } from '../records/point'
import type { SceneNode, SceneNodeType } from '../records/scene-node'
import { copyVectorNetwork, scaleFactor, scaleVectorNetwork } from '../records/vector-network'
import { isShapedByFields } from './stale-outlines'

/** All that a resize changes on a node. */
export type DescendantGeometry = BoundsRect &
  Pick<SceneNode, 'vectorNetwork' | 'fillGeometry' | 'strokeGeometry'> &
  Partial<Pick<SceneNode, LineField | TextField>>

type LineField = 'flipX' | 'rotation'
type TextField = 'textAutoResize' | 'figmaDerivedLayout' | 'figmaDerivedTextGlyphs'

/** A box, with the outlines only when they change. */
export type GeometryChanges = BoundsRect & Partial<DescendantGeometry>

export function snapshotGeometry(node: SceneNode): DescendantGeometry {
  return {
    x: node.x,
    y: node.y,
    width: node.width,
    height: node.height,
    vectorNetwork: node.vectorNetwork && copyVectorNetwork(node.vectorNetwork),
    fillGeometry: copyGeometryPaths(node.fillGeometry),
    strokeGeometry: copyGeometryPaths(node.strokeGeometry),
    ...(node.type === 'LINE' && pickKeys(node, ['flipX', 'rotation'])),
    ...(node.type === 'TEXT' && refittedFields(node)),
  }
}

/** What a text loses when it is refitted to its new width. */
function refittedFields(node: SceneNode): Partial<Pick<SceneNode, TextField>> {
  const { textAutoResize, figmaDerivedLayout, figmaDerivedTextGlyphs } = node
  return {
    ...(textAutoResize === 'WIDTH_AND_HEIGHT' && { textAutoResize }),
    ...(figmaDerivedLayout && { figmaDerivedLayout }),
    ...(figmaDerivedTextGlyphs && { figmaDerivedTextGlyphs }),
  }
}

/** The changes that fit a node's box and outlines to a new box. */
export function resizeGeometry(
  type: SceneNodeType,
  before: DescendantGeometry,
  box: BoundsRect,
): GeometryChanges {
  const changes: GeometryChanges = { x: box.x, y: box.y, width: box.width, height: box.height }
  const network = scaleVectorNetwork(
    before.vectorNetwork,
    before.width,
    before.height,
    box.width,
    box.height,
  )
  if (network) changes.vectorNetwork = network
  const sx = scaleFactor(before.width, box.width)
  const sy = scaleFactor(before.height, box.height)
  if (sx === 1 && sy === 1) return changes
  for (const field of ['fillGeometry', 'strokeGeometry'] as const) {
    if (before[field].length === 0) continue
    // Scaling would stretch the corners and strokes of a shape that is drawn from its fields.
    changes[field] = isShapedByFields(type) ? [] : scaleGeometryPaths(before[field], sx, sy)
  }
  return changes
}
