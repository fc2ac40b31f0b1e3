import type { Path } from 'canvaskit-wasm'
import { nodeLocalMatrix } from '../../document/geometry/node-transform'
import type { SceneNode } from '../../document/records/scene-node'
import { makeNodeShapePath } from '../paths/node-shape'
import { getFillGeometry, getVectorPaths, getVectorStrokePath } from '../paths/path-cache'
import { buildPath } from '../paths/path-sink'
import { textOutlinePath } from '../text/outline/text-outline-path'
import {
  hasVisibleFill,
  isOutlinableNode,
  isOutlineContainer,
  visibleChildren,
  visibleStrokes,
} from './outline-support'
import {
  buildOutline,
  combinePaths,
  type OutlineContext,
  type OutlineScope,
  outlineStroke,
  transformPath,
  unitePaths,
} from './path-operations'

// All paths are in the node's own coordinates, unless they went through `inParent`.

const DEFAULT_LINE_WEIGHT = 1

/** A stroke-only shape stays hollow when flattened, but includes its interior as an operand. */
type Purpose = 'flatten' | 'operand'

/** The combination of a BOOLEAN_OPERATION node's visible children. The caller deletes the path. */
export function booleanResultPath(context: OutlineContext, node: SceneNode): Path | null {
  return buildOutline(context, (scope) => booleanResult(scope, node))
}

/** The area of the node's subtree with its strokes. Null when a part of it has no outline. */
export function flattenPath(
  scope: OutlineScope,
  node: SceneNode,
  purpose: Purpose = 'flatten',
): Path | null {
  const isBoolean = node.type === 'BOOLEAN_OPERATION'
  if (isBoolean && purpose === 'operand') return booleanResult(scope, node)
  if (!isBoolean && !isOutlinableNode(node)) return null
  const shape = nodeShapePath(scope, node)
  if (!shape || node.type === 'LINE') return shape

  const parts = strokeOutlines(scope, node, shape)
  if (isOutlineContainer(node)) {
    if (hasVisibleFill(node)) parts.push(shape)
    for (const child of visibleChildren(node, scope.graph)) {
      parts.push(inParent(scope, child, flattenPath(scope, child, purpose)))
    }
  } else if (hasVisibleFill(node) || parts.length === 0 || purpose === 'operand') {
    parts.push(node.type === 'VECTOR' ? vectorArea(scope, node) : shape)
  }
  return unitePaths(scope, parts)
}

/** The area of the strokes in the node's subtree; nodes without an outline are skipped. */
export function strokeOutlinePath(scope: OutlineScope, node: SceneNode): Path | null {
  if (!isOutlinableNode(node)) return null
  const shape = visibleStrokes(node).length > 0 ? nodeShapePath(scope, node) : null
  if (node.type === 'LINE') return shape
  const children = isOutlineContainer(node) ? visibleChildren(node, scope.graph) : []
  return unitePaths(scope, [
    ...(shape ? strokeOutlines(scope, node, shape) : []),
    ...children.flatMap((child) => inParent(scope, child, strokeOutlinePath(scope, child)) ?? []),
  ])
}

/** A path of the node in its parent's coordinates. */
export function inParent(scope: OutlineScope, node: SceneNode, path: Path | null): Path | null {
  return path && transformPath(scope, path, nodeLocalMatrix(node))
}

/** The node's own shape. That of a LINE is the area of its stroke. */
function nodeShapePath(scope: OutlineScope, node: SceneNode): Path | null {
  const { graphicsLibrary: library, own } = scope
  switch (node.type) {
    case 'BOOLEAN_OPERATION':
      return booleanResult(scope, node)
    case 'TEXT':
      return own(textOutlinePath(scope.text, node))
    case 'LINE': {
      const line = own(
        buildPath(library, (builder) => builder.moveTo(0, 0).lineTo(node.width, node.height)),
      )
      return outlineStroke(scope, line, visibleStrokes(node)[0]?.weight ?? DEFAULT_LINE_WEIGHT)
    }
    default:
      return own(makeNodeShapePath(library, node))
  }
}

/** What a vector's fills cover. Its regions may overlap and have different fill rules. */
function vectorArea(scope: OutlineScope, node: SceneNode): Path | null {
  const regions = getFillGeometry(scope.paths, node) ?? getVectorPaths(scope.paths, node)
  return regions ? unitePaths(scope, regions) : scope.own(new scope.graphicsLibrary.Path())
}

function strokeOutlines(scope: OutlineScope, node: SceneNode, shape: Path): (Path | null)[] {
  const line = node.type === 'VECTOR' ? getVectorStrokePath(scope.paths, node) : null
  return visibleStrokes(node).map(({ weight }) => outlineStroke(scope, line ?? shape, weight))
}

function booleanResult(scope: OutlineScope, node: SceneNode): Path | null {
  const operands = visibleChildren(node, scope.graph).flatMap(
    (child) => inParent(scope, child, flattenPath(scope, child, 'operand')) ?? [],
  )
  return (
    combinePaths(scope, operands, node.booleanOperation ?? 'UNION') ??
    // Imported files store the result with the node.
    unitePaths(scope, getFillGeometry(scope.paths, node) ?? [])
  )
}
