import type { NodeId } from '../records/node-id'
import { hasVisible } from '../records/paint'
import type { LocalPoint, Size } from '../records/point'
import type { NodeLookup, SceneNode, SceneNodeType } from '../records/scene-node'
import { pageToLocal, parentToLocal } from './node-transform'
import { paintedStrokeOutset } from './outsets'

const HIT_CONTAINER_TYPES: ReadonlySet<SceneNodeType> = new Set([
  'CANVAS',
  'FRAME',
  'GROUP',
  'SECTION',
  'COMPONENT',
  'COMPONENT_SET',
  'INSTANCE',
])
/** Containers that a shallow hit test returns whole. */
const HIT_ATOMIC_TYPES: ReadonlySet<SceneNodeType> = new Set(['GROUP', 'COMPONENT', 'INSTANCE'])

function containsPoint(box: Size, { x, y }: LocalPoint): boolean {
  return x >= 0 && x <= box.width && y >= 0 && y <= box.height
}

function isHittable(node: SceneNode): boolean {
  return node.visible && !node.internalOnly
}

/** Whether the point is in the node's box or on the part of its strokes around the box. */
function isOnBoxOrStroke(node: SceneNode, point: LocalPoint): boolean {
  // Each pointer move tests every node of the page: skip the stroke's width where there is none.
  if (node.strokes.length === 0 && node.type !== 'LINE') return containsPoint(node, point)
  const { x, y } = point
  // Without a stroke, a line is one screen pixel wide.
  const margin = Math.max(node.type === 'LINE' ? 1 : 0, paintedStrokeOutset(node))
  return x >= -margin && x <= node.width + margin && y >= -margin && y <= node.height + margin
}

/** Rules out the common case, an unrotated leaf away from the point, without mapping the point. */
function isPlainMiss(node: SceneNode, point: LocalPoint): boolean {
  const isPlain = node.rotation === 0 && node.childIds.length === 0
  return isPlain && !isOnBoxOrStroke(node, { x: point.x - node.x, y: point.y - node.y })
}

export function hasVisiblePaint(node: SceneNode): boolean {
  return hasVisible(node.fills) || hasVisible(node.strokes)
}

/** Whether a page point lies in the node's transformed box, edges included. */
export function pointInNode(x: number, y: number, node: SceneNode, graph: NodeLookup): boolean {
  return containsPoint(node, pageToLocal(node, graph, { x, y }))
}

function hitContainer(
  graph: NodeLookup,
  container: SceneNode,
  point: LocalPoint,
  deep: boolean,
): SceneNode | null {
  const inside = containsPoint(container, point)
  const isWhole = container.locked || (!deep && HIT_ATOMIC_TYPES.has(container.type))
  const hit = hitChild(graph, container, point, deep)
  if (hit && isWhole) return container
  if (container.type === 'GROUP') return hit ?? (inside ? container : null)
  const isHitItself = inside && hasVisiblePaint(container)
  return isHitItself && (!hit || hit.locked) ? container : hit
}

// The point is carried down into each container's coordinates, so no node needs its own matrix.
// A locked node is hit only if no unlocked one lies under it.
function hitChild(
  graph: NodeLookup,
  container: SceneNode,
  point: LocalPoint,
  deep: boolean,
): SceneNode | null {
  if (container.clipsContent && !containsPoint(container, point)) return null
  const { childIds } = container
  let lockedHit: SceneNode | null = null
  for (let index = childIds.length - 1; index >= 0; index--) {
    const child = graph.getNode(childIds[index]!)
    if (!child || isPlainMiss(child, point) || !isHittable(child)) continue
    const hit = hitNode(graph, child, parentToLocal(child, point.x, point.y), deep)
    if (hit && !hit.locked) return hit
    lockedHit ??= hit
  }
  return lockedHit
}

function hitNode(
  graph: NodeLookup,
  node: SceneNode,
  point: LocalPoint,
  deep: boolean,
): SceneNode | null {
  if (HIT_CONTAINER_TYPES.has(node.type)) return hitContainer(graph, node, point, deep)
  return isOnBoxOrStroke(node, point) ? node : null
}

/**
 * The topmost unlocked node under a page point inside a container, else the topmost locked one.
 * Unless `deep`, groups, components and instances are returned whole. A locked container is
 * returned instead of anything inside it.
 */
export function hitTestChildren(
  graph: NodeLookup,
  x: number,
  y: number,
  containerId: NodeId,
  deep: boolean,
): SceneNode | null {
  const container = graph.getNode(containerId)
  return container
    ? hitChild(graph, container, pageToLocal(container, graph, { x, y }), deep)
    : null
}

/** The deepest unlocked container under a point given in the parent's coordinates. */
export function hitTestFrameAt(
  graph: NodeLookup,
  { x, y }: LocalPoint,
  parentId: NodeId,
  excludedIds: ReadonlySet<NodeId>,
): SceneNode | null {
  const childIds = graph.getNode(parentId)?.childIds ?? []
  for (let index = childIds.length - 1; index >= 0; index--) {
    const child = graph.getNode(childIds[index]!)
    if (!child || child.locked || !HIT_CONTAINER_TYPES.has(child.type)) continue
    if (!isHittable(child) || excludedIds.has(child.id)) continue
    const local = parentToLocal(child, x, y)
    if (containsPoint(child, local)) {
      return hitTestFrameAt(graph, local, child.id, excludedIds) ?? child
    }
  }
  return null
}
