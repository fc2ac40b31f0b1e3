import { boundsOfPoints, rectContains } from '../../../document/geometry/bounds'
import {
  type HandleName,
  nodeHandlePoints,
  pageToLocal,
} from '../../../document/geometry/node-transform'
import { existingNodes } from '../../../document/graph/traversal'
import { keysOf } from '../../../document/records/plain-data'
import type { LocalPoint, PagePoint, Point, Size } from '../../../document/records/point'
import type { NodeLookup, SceneNode } from '../../../document/records/scene-node'
import { rotationKnobOffset } from '../../../render/overlays/rotation-knob'
import type { Camera } from '../../../render/scene/camera'
import type { Editor } from '../../create-editor'

// Everything is measured in the node's own axes, so handles follow its rotation and flips.

export type CornerName = Extract<HandleName, 'nw' | 'ne' | 'se' | 'sw'>

/** The direction from the box's center to each handle, in hit-test order. */
export const HANDLE_DIRECTIONS: Readonly<Record<HandleName, Point>> = {
  nw: { x: -1, y: -1 },
  n: { x: 0, y: -1 },
  ne: { x: 1, y: -1 },
  e: { x: 1, y: 0 },
  se: { x: 1, y: 1 },
  s: { x: 0, y: 1 },
  sw: { x: -1, y: 1 },
  w: { x: -1, y: 0 },
}

const HANDLES = keysOf(HANDLE_DIRECTIONS)
const CORNERS: readonly CornerName[] = ['nw', 'ne', 'se', 'sw']
// These radii are in screen pixels.
const HANDLE_HIT_RADIUS = 6
const ROTATION_ZONE_RADIUS = 16

/** The zoom at which the handles were last drawn. */
export function handleZoom(editor: Editor): number {
  return editor.renderer?.zoom ?? 1
}

export function hitTestResizeHandle(
  point: PagePoint,
  node: SceneNode,
  graph: NodeLookup,
  zoom: number,
): HandleName | null {
  const local = pageToLocal(node, graph, point)
  const { width, height } = node
  // A straight line has only its length.
  const shorterSide = Math.min(width, height) || Math.max(width, height)
  // Handles that covered a small node would leave no place to move it by.
  const radius = rectContains({ x: 0, y: 0, width, height }, local)
    ? Math.min(HANDLE_HIT_RADIUS, (shorterSide * zoom) / 4)
    : HANDLE_HIT_RADIUS
  let nearest: HandleName | null = null
  let nearestDistance = Infinity
  for (const handle of HANDLES) {
    const direction = HANDLE_DIRECTIONS[handle]
    // The edge handles in the middle of a straight line would leave no place to move it by.
    if ((direction.x === 0 && height === 0) || (direction.y === 0 && width === 0)) continue
    const { x, y } = offsetFromHandle(local, node, handle)
    const distance = Math.hypot(x, y) * zoom
    if (distance > radius || distance >= nearestDistance) continue
    nearest = handle
    nearestDistance = distance
  }
  return nearest
}

export function hitTestRotationKnob(
  point: PagePoint,
  node: SceneNode,
  graph: NodeLookup,
  camera: Camera | null,
): boolean {
  const { x, y } = offsetFromHandle(pageToLocal(node, graph, point), node, 'n')
  const zoom = camera?.zoom ?? 1
  const knobY = rotationKnobOffset(node, graph, camera)
  return Math.hypot(x * zoom, y * zoom - knobY) <= HANDLE_HIT_RADIUS
}

/** Whether the point is on the outline around several selected nodes, which has no handles. */
export function hitTestSharedOutline(editor: Editor, { x, y }: PagePoint): boolean {
  const { graph, state } = editor
  if (state.selectedIds.size < 2) return false
  const nodes = existingNodes(graph, state.selectedIds)
  const outline = boundsOfPoints(
    nodes.flatMap((node) => Object.values(nodeHandlePoints(node, graph))),
  )
  const isWithin = (outset: number) =>
    x >= outline.minX - outset &&
    x <= outline.maxX + outset &&
    y >= outline.minY - outset &&
    y <= outline.maxY + outset
  const radius = HANDLE_HIT_RADIUS / handleZoom(editor)
  return isWithin(radius) && !isWithin(-radius)
}

/** The corner whose rotation zone, the quarter ring outside its handle, holds the point. */
export function hitTestRotationZone(
  point: PagePoint,
  node: SceneNode,
  graph: NodeLookup,
  zoom: number,
): CornerName | null {
  const local = pageToLocal(node, graph, point)
  return (
    CORNERS.find((corner) => {
      const { x, y } = offsetFromHandle(local, node, corner)
      const outward = HANDLE_DIRECTIONS[corner]
      const distance = Math.hypot(x, y) * zoom
      return (
        x * outward.x > 0 &&
        y * outward.y > 0 &&
        distance > HANDLE_HIT_RADIUS &&
        distance <= ROTATION_ZONE_RADIUS
      )
    }) ?? null
  )
}

function offsetFromHandle(point: LocalPoint, { width, height }: Size, handle: HandleName): Point {
  const { x, y } = HANDLE_DIRECTIONS[handle]
  return { x: point.x - (width * (1 + x)) / 2, y: point.y - (height * (1 + y)) / 2 }
}
