import type { Path } from 'canvaskit-wasm'
import { Matrix3 } from '../../document/geometry/matrix3'
import { copyPaints, type FillPaint, solidFill } from '../../document/records/paint'
import type { NodeLookup, SceneNode } from '../../document/records/scene-node'
import { withOwned } from '../library/deletion'
import { pathDataToVectorNetwork } from '../paths/parse-path-data'
import { flattenPath, inParent, strokeOutlinePath } from './outline-paths'
import { hasVisibleFill, visibleChildren, visibleStrokes } from './outline-support'
import {
  type OutlineContext,
  type OutlineScope,
  transformPath,
  unitePaths,
  windingRuleOf,
} from './path-operations'

/** The fields of a VECTOR node that replaces some siblings, in their parent's coordinates. */
type VectorProps = Pick<
  SceneNode,
  'name' | 'x' | 'y' | 'width' | 'height' | 'fills' | 'vectorNetwork'
>

/** Null when a node has no outline, or when the nodes cover no area. */
export function flattenVectorProps(
  context: OutlineContext,
  nodes: readonly SceneNode[],
): VectorProps | null {
  return vectorProps(context, nodes, flattenPath, representativeFills)
}

/** Like `flattenVectorProps`, for the nodes' strokes alone. */
export function outlineStrokeVectorProps(
  context: OutlineContext,
  nodes: readonly SceneNode[],
): VectorProps | null {
  return vectorProps(context, nodes, strokeOutlinePath, strokeFills)
}

function vectorProps(
  context: OutlineContext,
  nodes: readonly SceneNode[],
  pathOf: (scope: OutlineScope, node: SceneNode) => Path | null,
  fillsOf: (node: SceneNode, graph: NodeLookup) => FillPaint[],
): VectorProps | null {
  return withOwned((own) => {
    const scope = { ...context, own }
    const path = unitePaths(
      scope,
      nodes.map((node) => inParent(scope, node, pathOf(scope, node))),
    )
    if (!path) return null
    // `getBounds` would include the control points.
    const [left = 0, top = 0, right = 0, bottom = 0] = path.computeTightBounds()
    if (right <= left || bottom <= top) return null
    const pathData = transformPath(scope, path, Matrix3.translated(-left, -top)).toSVGString()
    return {
      name: 'Flatten',
      x: left,
      y: top,
      width: right - left,
      height: bottom - top,
      fills: fillsOf(nodes[0]!, context.graph),
      vectorNetwork: pathDataToVectorNetwork(
        pathData,
        windingRuleOf(context.graphicsLibrary, path),
      ),
    }
  })
}

/** The first visible fills in the node's subtree, else its first visible stroke as a fill. */
function representativeFills(node: SceneNode, graph: NodeLookup): FillPaint[] {
  const filled = visibleSubtree(node, graph).find(hasVisibleFill)
  return filled ? copyPaints(filled.fills) : strokeFills(node, graph)
}

/** The first visible stroke in the node's subtree as a fill. */
function strokeFills(node: SceneNode, graph: NodeLookup): FillPaint[] {
  const [stroke] = visibleSubtree(node, graph).flatMap(visibleStrokes)
  if (!stroke) return copyPaints(node.fills)
  return [{ ...solidFill(stroke.color), opacity: stroke.opacity }]
}

function visibleSubtree(node: SceneNode, graph: NodeLookup): SceneNode[] {
  return [node, ...visibleChildren(node, graph).flatMap((child) => visibleSubtree(child, graph))]
}
