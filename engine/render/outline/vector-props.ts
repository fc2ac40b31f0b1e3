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
  return vectorProps(context, nodes, flattenPath)
}

/** Like `flattenVectorProps`, for the nodes' strokes alone. */
export function outlineStrokeVectorProps(
  context: OutlineContext,
  nodes: readonly SceneNode[],
): VectorProps | null {
  return vectorProps(context, nodes, strokeOutlinePath)
}

function vectorProps(
  context: OutlineContext,
  nodes: readonly SceneNode[],
  pathOf: (scope: OutlineScope, node: SceneNode) => Path | null,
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
      fills: representativeFills(nodes[0]!, context.graph),
      vectorNetwork: pathDataToVectorNetwork(
        pathData,
        windingRuleOf(context.graphicsLibrary, path),
      ),
    }
  })
}

/** The first visible fills in the node's subtree, else its first visible stroke as a fill. */
function representativeFills(node: SceneNode, graph: NodeLookup): FillPaint[] {
  const subtree = visibleSubtree(node, graph)
  const filled = subtree.find(hasVisibleFill)
  const [stroke] = subtree.flatMap(visibleStrokes)
  if (!filled && stroke) return [{ ...solidFill(stroke.color), opacity: stroke.opacity }]
  return copyPaints((filled ?? node).fills)
}

function visibleSubtree(node: SceneNode, graph: NodeLookup): SceneNode[] {
  return [node, ...visibleChildren(node, graph).flatMap((child) => visibleSubtree(child, graph))]
}
