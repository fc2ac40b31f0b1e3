import { parentOf } from '../geometry/node-transform'
import { overrideKeyOf } from '../records/component-fields'
import type { NodeId } from '../records/node-id'
import type { NodeLookup, SceneNode } from '../records/scene-node'
import { isDescendant } from './traversal'

// The terms, with an example. The component Card contains an instance of the component Button, and
// the page an instance of Card:
//
//   COMPONENT Button    COMPONENT Card       INSTANCE of Card
//     TEXT label          INSTANCE button      INSTANCE button
//                           TEXT label           TEXT label
//
// - copy, original: the layers on the page are copies of those in Card, their originals. The copy's
//   `componentId` names the original. So the label on the page is the copy of a copy.
// - owner: the instance on the page owns all of its content, the button's label too. What the user
//   edits there is the owner's own edit, and its `overrides` record it.
// - If the user gives the button on the page another component, it follows that one and owns its
//   content. Its original is then named by an override of the owner, `sourceComponentId`.
// - outer edits: what Card edits in its button. See `outer-edits.ts`.

/**
 * Whether an INSTANCE follows a component of its own. One that was copied into an outer instance
 * follows its original there until it is swapped.
 */
export function followsComponent(graph: NodeLookup, { type, componentId }: SceneNode): boolean {
  if (type !== 'INSTANCE') return false
  const main = graph.getNode(componentId ?? '')
  // Any other node is an original, even when it is no instance any more because it was detached.
  return main === undefined || main.type === 'COMPONENT'
}

/** The component of an instance, also of one that was copied into another instance. */
export function mainComponentOf(graph: NodeLookup, instance: SceneNode): SceneNode | undefined {
  const visited = new Set<SceneNode>()
  let node = instance
  while (node.type === 'INSTANCE' && !visited.has(node)) {
    visited.add(node)
    const original = graph.getNode(node.componentId ?? '')
    if (original?.type === 'COMPONENT') return original
    node = original ?? node
  }
  return undefined
}

/** The instance that owns the content of this parent: its `overrides` hold the content's edits. */
export function ownerOfContent(
  graph: NodeLookup,
  parent: SceneNode | undefined,
): SceneNode | undefined {
  let node = parent
  while (node && !followsComponent(graph, node)) node = parentOf(node, graph)
  return node
}

/** The instance whose content the node is part of. */
export function ownerOf(graph: NodeLookup, node: SceneNode): SceneNode | undefined {
  return ownerOfContent(graph, parentOf(node, graph))
}

/** The id of the component's node that `copy` stands for; null for a layer that the user added. */
export function originalIdOf(
  graph: NodeLookup,
  { overrides }: Pick<SceneNode, 'overrides'>,
  copy: SceneNode,
): NodeId | null {
  const key = overrideKeyOf(copy.id, 'sourceComponentId')
  const beforeSwap = overrides[key]
  if (typeof beforeSwap === 'string') return beforeSwap
  const isAdded = Object.hasOwn(overrides, key) || isInstanceOfComponent(graph, copy)
  return isAdded ? null : copy.componentId
}

export function isInstanceOfComponent(
  graph: NodeLookup,
  { type, componentId }: SceneNode,
): boolean {
  return type === 'INSTANCE' && graph.getNode(componentId ?? '')?.type === 'COMPONENT'
}

/** The node of the owner's component that `copy` stands for, unless it is gone. */
export function originalOf(
  graph: NodeLookup,
  owner: SceneNode,
  copy: SceneNode,
): SceneNode | undefined {
  const original = graph.getNode(originalIdOf(graph, owner, copy) ?? '')
  const componentId = owner.componentId
  return original && componentId && isDescendant(graph, original.id, componentId)
    ? original
    : undefined
}

export function isCopyOf(
  graph: NodeLookup,
  owner: SceneNode,
  original: SceneNode,
  node: SceneNode,
): boolean {
  // Only instances have links in the overrides, whose lookup takes longer.
  if (node.type !== 'INSTANCE') return node.componentId === original.id
  return originalIdOf(graph, owner, node) === original.id
}

/**
 * The id of the copy's original and, where that is itself a copy in a nested instance, those of its
 * originals in turn.
 */
export function originalIdsOf(
  graph: NodeLookup,
  copy: SceneNode,
  owner: Pick<SceneNode, 'overrides'> | undefined = ownerOf(graph, copy),
): NodeId[] {
  const ids: NodeId[] = []
  let id = owner && originalIdOf(graph, owner, copy)
  while (id && !ids.includes(id)) {
    ids.push(id)
    const original = graph.getNode(id)
    const originalOwner = original && ownerOf(graph, original)
    id = originalOwner && originalIdOf(graph, originalOwner, original)
  }
  return ids
}

/** Whether the copy's parent stands for the original's parent. */
export function isInOriginalParent(
  graph: NodeLookup,
  owner: SceneNode,
  original: SceneNode,
  copy: SceneNode,
): boolean {
  const parent = parentOf(copy, graph)
  if (!parent) return false
  return (
    original.parentId ===
    (parent === owner ? owner.componentId : originalIdOf(graph, owner, parent))
  )
}

/** Whether the user moved the copy to another parent, such as a group, in the instance. */
export function isMovedCopy({ overrides }: Pick<SceneNode, 'overrides'>, copy: SceneNode): boolean {
  return Object.hasOwn(overrides, overrideKeyOf(copy.id, 'parentId'))
}

/**
 * Whether `node`, which lies in the owner's content, is an instance that owns its own content. A copy
 * whose original was deleted doesn't, although it names no instance any more.
 */
export function hasOwnContent(
  graph: NodeLookup,
  { overrides }: Pick<SceneNode, 'overrides'>,
  node: SceneNode,
): boolean {
  return (
    isInstanceOfComponent(graph, node) ||
    (followsComponent(graph, node) &&
      Object.hasOwn(overrides, overrideKeyOf(node.id, 'sourceComponentId')))
  )
}

/**
 * The copies in an instance by the id of their original. Layers that the user added are left out,
 * with their content, except for copies that the user moved into them.
 */
export function copiesByOriginal(graph: NodeLookup, owner: SceneNode): Map<NodeId, SceneNode> {
  const copies = new Map<NodeId, SceneNode>()
  function visit(parent: SceneNode, isAdded: boolean): void {
    for (const id of parent.childIds) {
      const node = graph.getNode(id)
      if (!node) continue
      const isCopy = !isAdded || isMovedCopy(owner, node)
      const originalId = isCopy ? originalIdOf(graph, owner, node) : null
      if (originalId && !copies.has(originalId)) copies.set(originalId, node)
      if (!hasOwnContent(graph, owner, node)) visit(node, !originalId)
    }
  }
  visit(owner, false)
  return copies
}
