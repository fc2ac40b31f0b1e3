/*
 * Computes the rectangles that nodes paint, with strokes, effects and text decorations included.
 * Subtree queries share one recursive walk that reads the nodes, their painted bounds and their
 * clip areas through a small source object. One source places boxes by a caller's origins and
 * applies just each node's own rotation and flips; the other uses the full transforms from the
 * graph. Clip areas narrow on the way down, painted bounds merge on the way up, and null stands
 * for nothing painted.
 */
import type { NodeId } from '../records/node-id'
import type { Bounds, BoundsRect, PagePoint } from '../records/point'
import type { NodeLookup, NodePlacement, SceneNode } from '../records/scene-node'
import { clipsChildren } from '../records/scene-node'
import {
  type BoxOriginGetter,
  boundsOfRects,
  boundsToRect,
  intersectBounds,
  localBox,
  rectToBounds,
  rotatedNodeEdges,
  transformBounds,
  unionBounds,
} from './bounds'
import { absoluteTransform, nodeLocalMatrix } from './node-transform'
import { effectOutsets, paintedStrokeOutset, textDecorationOutset } from './outsets'
import { geometryPathBounds } from './path-bounds'

type NodeGetter = NodeLookup['getNode']

/** Where nodes lie on the page. */
interface BoundsSource {
  getNode: NodeGetter
  paintBounds(node: SceneNode): Bounds
  clipBounds(node: SceneNode): Bounds
}

/**
 * The stroke widens each side equally, while effects may reach further on one side. With minX 10,
 * a stroke outset of 2 and a left effect outset of 5, the new minX is 3.
 */
function withOutsets(node: SceneNode, bounds: Bounds): Bounds {
  const stroke = paintedStrokeOutset(node)
  const { left, right, top, bottom } = effectOutsets(node.effects)
  return {
    minX: bounds.minX - stroke - left,
    minY: bounds.minY - stroke - top,
    maxX: bounds.maxX + stroke + right,
    maxY: bounds.maxY + stroke + bottom,
  }
}

/**
 * The outsets are added after the rotation, along the page's axes, whereas `localVisualBounds`
 * adds them before any transform.
 */
function outsetBounds(node: SceneNode, origin: PagePoint): Bounds {
  const edges = rotatedNodeEdges(origin.x, origin.y, node.width, node.height, node.rotation)
  return withOutsets(node, {
    minX: edges.left,
    minY: edges.top,
    maxX: edges.right,
    maxY: edges.bottom,
  })
}

/** The local bounds of the stored outlines, which may reach beyond the node's box. */
function outlineBox(node: SceneNode): BoundsRect | null {
  // Stroke outlines count only when a visible stroke reaches outside the fill. Hidden strokes and
  // inside strokes can't extend the painted area.
  const strokesOutward = node.strokes.some((stroke) => stroke.visible && stroke.align !== 'INSIDE')
  return geometryPathBounds(
    strokesOutward ? [...node.fillGeometry, ...node.strokeGeometry] : node.fillGeometry,
  )
}

function clippedSubtreeBounds(
  source: BoundsSource,
  id: NodeId,
  clip: Bounds | null,
): Bounds | null {
  const node = source.getNode(id)
  // A hidden node ends the walk here, so its descendants don't count even if they are visible
  // themselves.
  if (!node?.visible) return null
  const clipped = (bounds: Bounds) => (clip ? intersectBounds(bounds, clip) : bounds)
  // The node's own paint is cut by its ancestors' clip alone, so the stroke and shadow outside a
  // clipping frame still count.
  const own = clipped(source.paintBounds(node))
  if (!clipsChildren(node)) return unionBounds(own, clippedUnion(source, node.childIds, clip))
  // With an inherited clip from x 0 to 100 and a frame from 50 to 150, the children are clipped to
  // 50 to 100. A rotated frame clips by its enclosing upright rectangle, so the result can be
  // larger than what shows.
  const childClip = clipped(source.clipBounds(node))
  // An empty intersection must skip the children. Passing the null on would mean no clip at all
  // and bring back everything outside the frame.
  return childClip ? unionBounds(own, clippedUnion(source, node.childIds, childClip)) : own
}

function clippedUnion(
  source: BoundsSource,
  ids: Iterable<NodeId>,
  clip: Bounds | null,
): Bounds | null {
  let bounds: Bounds | null = null
  // Stays null when there are no ids or none of the subtrees paints anything.
  for (const id of ids) bounds = unionBounds(bounds, clippedSubtreeBounds(source, id, clip))
  return bounds
}

function boxOriginSource(getNode: NodeGetter, getBoxOrigin: BoxOriginGetter): BoundsSource {
  return {
    getNode,
    paintBounds: (node) => nodeVisualBounds(node, getBoxOrigin),
    // The clip area is the bare box without outsets, because children are cut at the frame's edge
    // and not at its stroke.
    clipBounds: (node) =>
      localBoxToAbsolute(node, boundsToRect(localBox(node)), getBoxOrigin(node.id)),
  }
}

/** The bounds of the nodes' rotated boxes, including the outsets of strokes and effects. */
export function outsetBoundsOfNodes(
  nodes: readonly SceneNode[],
  getBoxOrigin: BoxOriginGetter,
): BoundsRect {
  return boundsOfRects(nodes.map((node) => boundsToRect(outsetBounds(node, getBoxOrigin(node.id)))))
}

/** A box in the node's coordinates, mapped by the node's own rotation and flips. */
export function localBoxToAbsolute(
  node: NodePlacement,
  box: BoundsRect,
  origin: PagePoint,
): Bounds {
  const { width, height, rotation, flipX, flipY } = node
  const matrix = nodeLocalMatrix({
    x: origin.x,
    y: origin.y,
    width,
    height,
    rotation,
    flipX,
    flipY,
  })
  return transformBounds(matrix, rectToBounds(box))
}

/** What the node itself paints. Ignores rotated ancestors; `paintedBoundsOfNodes` does not. */
export function nodeVisualBounds(node: SceneNode, getBoxOrigin: BoxOriginGetter): Bounds {
  const origin = getBoxOrigin(node.id)
  const outline = outlineBox(node)
  const bounds = unionBounds(
    outline && localBoxToAbsolute(node, outline, origin),
    outsetBounds(node, origin),
  )
  return { ...bounds, maxY: bounds.maxY + textDecorationOutset(node) }
}

/**
 * `clip` must be in the same coordinates as the origins from `getBoxOrigin`; null leaves the
 * subtree unclipped.
 */
export function subtreeVisualBounds(
  id: NodeId,
  getNode: NodeGetter,
  getBoxOrigin: BoxOriginGetter,
  clip: Bounds | null = null,
): Bounds | null {
  return clippedSubtreeBounds(boxOriginSource(getNode, getBoxOrigin), id, clip)
}

export function visualBoundsOfNodes(
  ids: Iterable<NodeId>,
  getNode: NodeGetter,
  getBoxOrigin: BoxOriginGetter,
): Bounds | null {
  return clippedUnion(boxOriginSource(getNode, getBoxOrigin), ids, null)
}

/** What the node itself paints, in its own coordinates. */
export function localVisualBounds(node: SceneNode): Bounds {
  const outline = outlineBox(node)
  const bounds = unionBounds(outline && rectToBounds(outline), withOutsets(node, localBox(node)))
  return { ...bounds, maxY: bounds.maxY + textDecorationOutset(node) }
}

/**
 * What the visible subtrees paint on the page, under their full transforms: for drawing and export.
 */
export function paintedBoundsOfNodes(graph: NodeLookup, ids: Iterable<NodeId>): Bounds | null {
  const source: BoundsSource = {
    getNode: (id) => graph.getNode(id),
    // The outsets are already in the local bounds, so they turn along with the node.
    paintBounds: (node) => transformBounds(absoluteTransform(node, graph), localVisualBounds(node)),
    clipBounds: (node) => transformBounds(absoluteTransform(node, graph), localBox(node)),
  }
  return clippedUnion(source, ids, null)
}
