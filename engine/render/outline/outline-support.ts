/*
 * Answers which nodes can be turned into outlines and which of their parts count. The checks on a
 * single node look at its type, fills and strokes, and the two tree checks repeat them down
 * through visible children, entering outline containers only. Hidden nodes, paints and strokes are
 * left out throughout, so they neither add area nor prevent an outline.
 */
import { childrenOf } from '../../document/graph/traversal'
import type { NodeStroke } from '../../document/records/paint'
import { hasVisible } from '../../document/records/paint'
import type { NodeLookup, SceneNode } from '../../document/records/scene-node'
import { textOutlineSupport } from '../text/outline/text-outline-support'

/** The containers whose outline is made of their own shape and their children's. */
export function isOutlineContainer({ type }: SceneNode): boolean {
  return type === 'GROUP' || type === 'FRAME' || type === 'COMPONENT' || type === 'INSTANCE'
}

export function visibleChildren(node: SceneNode, graph: NodeLookup): SceneNode[] {
  return childrenOf(graph, node.id).filter(({ visible }) => visible)
}

/**
 * A stroke without weight covers no area, so it is dropped like a hidden one.
 */
export function visibleStrokes({ strokes }: SceneNode): NodeStroke[] {
  return strokes.filter(({ visible, weight }) => visible && weight > 0)
}

export function hasVisibleFill({ fills }: SceneNode): boolean {
  return hasVisible(fills)
}

/**
 * Looks at the node alone. A container can pass although one of its children fails;
 * `isFlattenableNode` covers the children too.
 */
export function isOutlinableNode(node: SceneNode): boolean {
  if (node.fills.some(({ type, visible }) => visible && type === 'IMAGE')) return false
  if (node.type === 'TEXT') return textOutlineSupport(node).supported
  return node.type !== 'SECTION' && node.type !== 'COMPONENT_SET'
}

export function isFlattenableNode(node: SceneNode, graph: NodeLookup): boolean {
  if (!isOutlinableNode(node)) return false
  return (
    !isOutlineContainer(node) ||
    visibleChildren(node, graph).every((child) => isFlattenableNode(child, graph))
  )
}

/**
 * Stops at the first stroke found. The children of a BOOLEAN_OPERATION are not searched, since it
 * is no outline container.
 */
export function hasStrokesInTree(node: SceneNode, graph: NodeLookup): boolean {
  if (visibleStrokes(node).length > 0) return true
  return (
    isOutlineContainer(node) &&
    visibleChildren(node, graph).some((child) => hasStrokesInTree(child, graph))
  )
}
