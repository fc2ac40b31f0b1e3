import { transformBounds, unionBounds } from '../../document/geometry/bounds'
import { nodeLocalMatrix } from '../../document/geometry/node-transform'
import { localVisualBounds } from '../../document/geometry/visual-bounds'
import type { SceneGraph } from '../../document/graph/scene-graph'
import type { Bounds } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { clipsChildren } from '../../document/records/scene-node'
import { effectOverflow } from './effect-geometry'

export function toRect({ minX, minY, maxX, maxY }: Bounds): number[] {
  return [minX, minY, maxX, maxY]
}

export function grow({ minX, minY, maxX, maxY }: Bounds, by: number): Bounds {
  return { minX: minX - by, minY: minY - by, maxX: maxX + by, maxY: maxY + by }
}

function widestStroke(node: SceneNode): number {
  return node.strokes.reduce(
    (widest, { visible, weight }) => Math.max(widest, visible ? weight : 0),
    0,
  )
}

/**
 * Generous bounds in the node's own coordinates, for layers and pictures, which cut off what lies
 * outside. They add what visual bounds leave out: miters, the faint end of blurs, glyph overhang.
 */
export function inkBounds(node: SceneNode): Bounds {
  const borders = node.independentStrokeWeights
    ? Math.max(
        node.borderTopWeight,
        node.borderRightWeight,
        node.borderBottomWeight,
        node.borderLeftWeight,
      )
    : 0
  const miters = widestStroke(node) * Math.max(1, node.strokeMiterLimit)
  const glyphs = node.type === 'TEXT' ? node.fontSize : 0
  return grow(localVisualBounds(node), 1 + borders + miters + glyphs + effectOverflow(node))
}

/** The `inkBounds` of sibling subtrees, in their parent's coordinates; null when none is visible. */
export function subtreeInkBounds(graph: SceneGraph, siblings: readonly SceneNode[]): Bounds | null {
  return unionOf(siblings, (node) => {
    if (!node.visible) return null
    const children = clipsChildren(node)
      ? null
      : subtreeInkBounds(graph, graph.getChildren(node.id))
    // The node's blur, or the shadow that its first child casts, spreads beyond the children.
    const bounds = unionBounds(
      inkBounds(node),
      children && grow(children, 2 * effectOverflow(node)),
    )
    return bounds && transformBounds(nodeLocalMatrix(node), bounds)
  })
}

function unionOf(
  nodes: readonly SceneNode[],
  boundsOf: (node: SceneNode) => Bounds | null,
): Bounds | null {
  return nodes.reduce<Bounds | null>((union, node) => unionBounds(union, boundsOf(node)), null)
}
