import { descendantsOf } from '../document/graph/traversal'
import { copyGeometryPaths, scaleGeometryPaths } from '../document/records/geometry-path'
import type { NodeId } from '../document/records/node-id'
import type { BoundsRect, Size } from '../document/records/point'
import type { NodeLookup, SceneNode, SceneNodeType } from '../document/records/scene-node'
import { copyVectorNetwork, scaleVectorNetwork } from '../document/records/vector-network'
import { applyConstraints, scaleChildRect } from './constraints'

/** All that a resize changes on a node. */
export type DescendantGeometry = BoundsRect &
  Pick<SceneNode, 'vectorNetwork' | 'fillGeometry' | 'strokeGeometry'>

/** A box, with the outlines only when they change. */
export type GeometryChanges = BoundsRect & Partial<DescendantGeometry>

const constraintContainerTypes: ReadonlySet<SceneNodeType> = new Set([
  'FRAME',
  'COMPONENT',
  'COMPONENT_SET',
  'INSTANCE',
  'GROUP',
  'BOOLEAN_OPERATION',
])

export function snapshotGeometry(node: SceneNode): DescendantGeometry {
  return {
    x: node.x,
    y: node.y,
    width: node.width,
    height: node.height,
    vectorNetwork: node.vectorNetwork && copyVectorNetwork(node.vectorNetwork),
    fillGeometry: copyGeometryPaths(node.fillGeometry),
    strokeGeometry: copyGeometryPaths(node.strokeGeometry),
  }
}

/** Null when no descendant follows a resize of this node. */
export function snapshotDescendantGeometry(
  graph: NodeLookup,
  containerId: NodeId,
): Map<NodeId, DescendantGeometry> | null {
  const container = graph.getNode(containerId)
  if (!container || !constraintContainerTypes.has(container.type)) return null
  const descendants = descendantsOf(graph, containerId)
  if (descendants.length === 0) return null
  return new Map(descendants.map((node) => [node.id, snapshotGeometry(node)]))
}

/** The changes that fit a node's box and outlines to a new box. */
export function resizeGeometry(before: DescendantGeometry, box: BoundsRect): GeometryChanges {
  const changes: GeometryChanges = { x: box.x, y: box.y, width: box.width, height: box.height }
  const network = scaleVectorNetwork(
    before.vectorNetwork,
    before.width,
    before.height,
    box.width,
    box.height,
  )
  if (network) changes.vectorNetwork = network
  if (before.width <= 0 || before.height <= 0) return changes
  const sx = box.width / before.width
  const sy = box.height / before.height
  if (sx === 1 && sy === 1) return changes
  for (const field of ['fillGeometry', 'strokeGeometry'] as const) {
    if (before[field].length > 0) changes[field] = scaleGeometryPaths(before[field], sx, sy)
  }
  return changes
}

/**
 * Computes, without applying it, the new geometry of each descendant that auto layout doesn't
 * place. The content of an auto layout frame follows the size that the frame has now, so callers
 * apply the result and run the layout twice.
 */
export function applyConstraintResize(
  graph: NodeLookup,
  containerId: NodeId,
  oldRect: Size,
  newRect: Size,
  snapshot: ReadonlyMap<NodeId, DescendantGeometry>,
): Map<NodeId, GeometryChanges> {
  const result = new Map<NodeId, GeometryChanges>()

  function visit(parent: SceneNode, oldSize: Size, newSize: Size): void {
    const scalesChildren = parent.type === 'GROUP' || parent.type === 'BOOLEAN_OPERATION'
    for (const id of parent.childIds) {
      const before = snapshot.get(id)
      const child = graph.getNode(id)
      if (!before || !child) continue
      if (parent.layoutMode !== 'NONE' && child.layoutPositioning !== 'ABSOLUTE') {
        visit(child, before, child)
        continue
      }
      const box = scalesChildren
        ? scaleChildRect(before, oldSize, newSize)
        : applyConstraints(
            before,
            oldSize,
            newSize,
            child.horizontalConstraint,
            child.verticalConstraint,
          )
      result.set(id, resizeGeometry(before, box))
      visit(child, before, child.layoutMode === 'NONE' ? box : child)
    }
  }

  const container = graph.getNode(containerId)
  if (container) visit(container, oldRect, newRect)
  return result
}
