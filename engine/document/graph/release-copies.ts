import { parentOf } from '../geometry/node-transform'
import { type InstanceOverrides, overrideKeyOf } from '../records/component-fields'
import type { NodeId } from '../records/node-id'
import type { SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'
import { indexInstance, unindexInstance } from './instance-index'
import {
  followsComponent,
  isMovedCopy,
  mainComponentOf,
  originalIdsOf,
  originalOf,
  ownerOf,
} from './instance-links'
import {
  recordOwnEdits,
  recordPlacement,
  recordRemoval,
  removalKeyOf,
  replaceOverrides,
  setOverrides,
} from './own-edits'
import { childrenOf, descendantsOf, isDescendant, subtreeNodes } from './traversal'

// A copy that leaves its instance (it is moved out, duplicated or pasted, or the instance is
// detached) stands for nothing any more. An instance among such copies follows its component.

/** Where a node was before the user moved it. */
export interface FormerPlace {
  oldParent: SceneNode | undefined
  /** The instance whose content the node was in. */
  oldOwner: SceneNode | undefined
}

/** Records that the user moved the node, except for the order of the children around it. */
export function recordMove(
  graph: GraphCore,
  node: SceneNode,
  { oldParent, oldOwner }: FormerPlace,
  remainingCopies: (owner: SceneNode) => ReadonlyMap<NodeId, SceneNode>,
): void {
  const parent = parentOf(node, graph)
  if (oldParent && oldParent !== parent && oldOwner !== ownerOf(graph, node)) {
    if (oldOwner) {
      for (const it of subtreeNodes(graph, [node.id]))
        if (it === node || isMovedCopy(oldOwner, it))
          recordRemoval(graph, oldOwner, it, remainingCopies(oldOwner))
    }
    // The content of a detached instance is still linked to its former component.
    releaseFromInstance(graph, node, oldOwner?.overrides ?? {})
  }
  if (oldParent !== parent) recordPlacement(graph, node)
}

/** `formerOverrides` are those of the instance that owned the node. */
export function releaseFromInstance(
  graph: GraphCore,
  node: SceneNode,
  formerOverrides: InstanceOverrides,
): void {
  if (node.type === 'INSTANCE') {
    if (followsComponent(graph, node)) {
      // A swapped instance may also have values that the outer component had edited.
      if (formerOverrides[overrideKeyOf(node.id, 'sourceComponentId')]) recordOwnEdits(graph, node)
      return
    }
    const component = mainComponentOf(graph, node)
    if (component) {
      followMainComponent(graph, node, component, formerOverrides)
      return
    }
  }
  if (node.componentId) linkTo(graph, node, null)
  for (const child of childrenOf(graph, node.id)) releaseFromInstance(graph, child, formerOverrides)
}

/** Releases the instances in a node whose other content may keep its links. */
export function releaseContent(
  graph: GraphCore,
  parent: SceneNode,
  formerOverrides: InstanceOverrides,
): void {
  for (const child of childrenOf(graph, parent.id)) {
    if (child.type === 'INSTANCE') releaseFromInstance(graph, child, formerOverrides)
    else releaseContent(graph, child, formerOverrides)
  }
}

/**
 * Makes added layers of the copies that the user moved into the instance. Call it before the instance
 * gets another component or none.
 */
export function releaseCopiesFromOutside(
  graph: GraphCore,
  owner: SceneNode,
  instance: SceneNode,
  originalId: NodeId,
): void {
  for (const copy of descendantsOf(graph, instance.id)) {
    const original = isMovedCopy(owner, copy) && originalOf(graph, owner, copy)
    if (!original || isDescendant(graph, original.id, originalId)) continue
    setOverrides(graph, owner, {
      [overrideKeyOf(copy.id, 'parentId')]: undefined,
      [removalKeyOf(original.id)]: true,
    })
    releaseFromInstance(graph, copy, owner.overrides)
  }
}

function followMainComponent(
  graph: GraphCore,
  instance: SceneNode,
  component: SceneNode,
  formerOverrides: InstanceOverrides,
): void {
  const kept: InstanceOverrides = {}
  const swapped: SceneNode[] = []

  const linkedIds = new Set([component.id])

  /**
   * The node of the component that the copy stands for, through the instances in between. A component
   * that lies in its own instance can have two copies of a node there; only one of them is linked.
   */
  function finalOriginalId(copy: SceneNode): NodeId | null {
    const originalIds = originalIdsOf(graph, copy, { overrides: formerOverrides })
    const id = originalIds.find((it) => !linkedIds.has(it) && isDescendant(graph, it, component.id))
    if (id) linkedIds.add(id)
    return id ?? null
  }

  function relink(parent: SceneNode, originalParentId: NodeId | null): void {
    for (const copy of childrenOf(graph, parent.id)) {
      const originalId = finalOriginalId(copy)
      if (originalId && graph.getNode(originalId)?.parentId !== originalParentId)
        kept[overrideKeyOf(copy.id, 'parentId')] = true
      if (copy.type === 'INSTANCE' && !originalId) {
        // An outer component added it, so it has a component of its own.
        releaseFromInstance(graph, copy, formerOverrides)
        kept[overrideKeyOf(copy.id, 'sourceComponentId')] = null
      } else if (followsComponent(graph, copy)) {
        kept[overrideKeyOf(copy.id, 'componentId')] = copy.componentId
        kept[overrideKeyOf(copy.id, 'sourceComponentId')] = originalId
        swapped.push(copy)
      } else {
        relink(copy, originalId)
        linkTo(graph, copy, originalId)
      }
    }
  }

  relink(instance, component.id)
  linkTo(graph, instance, component.id)
  replaceOverrides(graph, instance, kept)
  for (const released of [instance, ...swapped]) recordOwnEdits(graph, released)
}

function linkTo(graph: GraphCore, node: SceneNode, componentId: NodeId | null): void {
  graph.emitter.emit('node:derivedWillUpdate', node, ['componentId'])
  unindexInstance(graph, node)
  node.componentId = componentId
  indexInstance(graph, node)
}
