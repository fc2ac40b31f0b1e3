import { applyConstraints, scaleChildRect } from '../document/geometry/constraints'
import {
  type DescendantGeometry,
  type GeometryChanges,
  resizeGeometry,
  snapshotGeometry,
} from '../document/geometry/resize-geometry'
import { descendantsOf } from '../document/graph/traversal'
import type { NodeId } from '../document/records/node-id'
import type { Size } from '../document/records/point'
import type { NodeLookup, SceneNode, SceneNodeType } from '../document/records/scene-node'

const constraintContainerTypes: ReadonlySet<SceneNodeType> = new Set([
  'FRAME',
  'COMPONENT',
  'COMPONENT_SET',
  'INSTANCE',
  'GROUP',
  'BOOLEAN_OPERATION',
])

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
      result.set(id, resizeGeometry(child.type, before, box))
      visit(child, before, child.layoutMode === 'NONE' ? box : child)
    }
  }

  const container = graph.getNode(containerId)
  if (container) visit(container, oldRect, newRect)
  return result
}
