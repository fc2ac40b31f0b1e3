import { parentOf } from '../../../document/geometry/node-transform'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { existingNodes, subtreeNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import { buildCloneIndex, type CloneIndex, clonesOf, forEachClone } from './clone-index'
import type { InstanceResolutionContext } from './context'
import { copyOverridableFields, syncedFieldsFrom } from './copy-fields'
import { emptyInstance, fillInstance, repointClones } from './refill'
import { childPairs } from './tree-walks'

/** Updates every clone, at any depth, of the seeds and of the instances and components around them. */
export function propagateToClones(
  context: InstanceResolutionContext,
  seedIds: ReadonlySet<NodeId>,
  extraKeepIds: Iterable<NodeId> = [],
): void {
  if (seedIds.size === 0) return
  const { graph } = context
  context.componentIdRoot.clear()
  const index = buildCloneIndex(graph, context.activeNodeIds)
  // These nodes have values of their own, which their sources must not overwrite.
  const keepIds = new Set([...seedIds, ...extraKeepIds])
  const swappedIds = new Set(context.swaps.keys())

  forEachClone(graph, index, withEnclosingComponents(graph, seedIds), (source, clone) => {
    // Swaps are tracked by id: equal child counts can hide one, and kept clones need it too.
    const inheritsSwap = swappedIds.has(source.id) && !holdsSwap(context, clone)
    if (inheritsSwap) swappedIds.add(clone.id)
    const isKept = keepIds.has(clone.id)
    if (isKept && !inheritsSwap) return
    // An instance's own fields come from its change, not from its component.
    if (!isKept && source.type === clone.type) copyOverridableFields(context, source, clone)
    if (!inheritsSwap && source.childIds.length === clone.childIds.length) {
      syncChildrenPairwise(context, source, clone, keepIds, index)
    } else if (clone.type === 'INSTANCE') {
      const snapshot = emptyInstance(graph, clone)
      fillInstance(context, clone, source.id, index)
      repointClones(context, clone.id, snapshot, index)
    }
  })
}

function withEnclosingComponents(graph: SceneGraph, seedIds: ReadonlySet<NodeId>): Set<NodeId> {
  const ids = new Set(seedIds)
  for (const seed of existingNodes(graph, seedIds)) {
    for (let node = parentOf(seed, graph); node; node = parentOf(node, graph)) {
      if (node.type === 'INSTANCE' || node.type === 'COMPONENT') ids.add(node.id)
    }
  }
  return ids
}

export function syncChildrenPairwise(
  context: InstanceResolutionContext,
  sourceParent: SceneNode,
  targetParent: SceneNode,
  keepIds: ReadonlySet<NodeId>,
  index: CloneIndex,
): void {
  for (const [source, target] of childPairs(context.graph, sourceParent, targetParent)) {
    if (keepIds.has(target.id) || source.type !== target.type) continue
    if (source.type === 'INSTANCE' && needsReclone(context, source, target)) {
      recloneInstanceChild(context, source, target, index)
    } else {
      copyOverridableFields(context, source, target)
      syncChildrenPairwise(context, source, target, keepIds, index)
    }
  }
}

function holdsSwap({ graph, swaps }: InstanceResolutionContext, node: SceneNode): boolean {
  return subtreeNodes(graph, [node.id]).some(({ id }) => swaps.has(id))
}

function needsReclone(
  context: InstanceResolutionContext,
  source: SceneNode,
  target: SceneNode,
): boolean {
  if (source.componentId === target.componentId) return false
  if (target.componentId !== source.id || context.swaps.has(source.id)) return true
  // Recloning would undo the swaps inside the target, and no later pass repeats an override's swap.
  return !holdsSwap(context, target)
}

/** Makes the target a copy of the source instance again, after the source was swapped. */
export function recloneInstanceChild(
  context: InstanceResolutionContext,
  source: SceneNode,
  target: SceneNode,
  index: CloneIndex,
): void {
  const { graph } = context
  const snapshot = emptyInstance(graph, target)
  // The target stays linked to the source, or it would miss the source's later overrides.
  const keepsLink = target.componentId === source.id && !context.swaps.has(source.id)
  const componentId = keepsLink ? source.id : source.componentId
  graph.updateNode(target.id, syncedFieldsFrom(source, componentId, { name: source.name }))
  copyOverridableFields(context, source, target)
  if (source.childIds.length > 0) fillInstance(context, target, source.id, index)
  repointClones(context, target.id, snapshot, index)
}

/** Passes the seeds' values down to their clones without refilling anything. */
export function propagateAlongLineage(
  context: InstanceResolutionContext,
  seedIds: ReadonlySet<NodeId>,
  extraIndex: CloneIndex,
): void {
  if (seedIds.size === 0) return
  const { graph } = context
  const index = buildCloneIndex(graph, context.activeNodeIds)
  // Each seed's walk continues through other seeds: a clone that overrides one field still
  // inherits the rest.
  for (const seed of existingNodes(graph, seedIds)) {
    const visited = new Set([seed.id])
    const queue = [{ lineageId: seed.id, source: seed }]
    for (const { lineageId, source } of queue) {
      for (const id of [...clonesOf(extraIndex, lineageId), ...clonesOf(index, lineageId)]) {
        // A deleted clone still links its own clones to the source, unless they have a new one.
        const isRelinked = source.id !== lineageId && graph.getMainComponent(id)
        if (visited.has(id) || isRelinked) continue
        visited.add(id)
        const clone = graph.getNode(id)
        if (clone) copyOverridableFields(context, source, clone)
        queue.push({ lineageId: id, source: clone ?? source })
      }
    }
  }
}
