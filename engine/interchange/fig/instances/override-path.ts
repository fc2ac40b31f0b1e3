/*
 * Finds the node inside a populated instance that a stored GUID path means. The path is resolved
 * one element at a time, each search starting at the node found for the previous one. An element
 * is first translated to a target in the component, whose clone is then sought by position, by
 * component link, by sibling order and at last by name and type. The caches in the context are
 * shared between calls, and where they hold node ids, these are looked up in the graph again
 * before use.
 */
import { subtreeNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { type GUID, type GuidText, guidToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import { componentRootOf, symbolNodeIdOf } from './component-root'
import type { InstanceResolutionContext } from './context'
import { type ChildPath, componentChain, nodeAtPath, subtreeOf } from './tree-walks'
import { countWork } from './work-limit'

/** The node inside a populated instance that a GUID path names. */
export function resolveOverridePath(
  context: InstanceResolutionContext,
  instanceId: NodeId,
  guids: readonly GUID[],
): NodeId | undefined {
  const { pathPrefixes } = context.pathCaches
  let currentId = instanceId
  let prefix = instanceId
  for (const guid of guids.map(guidToString)) {
    prefix += `|${guid}`
    // Cached ids go through the graph, so the id of a node that has since been removed counts as a
    // miss and is resolved anew.
    const cached = context.graph.getNode(pathPrefixes.get(prefix) ?? '')
    const nextId = cached?.id ?? resolvePathElement(context, currentId, guid)
    if (!nextId) return undefined
    pathPrefixes.set(prefix, nextId)
    currentId = nextId
  }
  // An empty path names the instance itself.
  return currentId
}

function resolvePathElement(
  context: InstanceResolutionContext,
  fromId: NodeId,
  element: GuidText,
): NodeId | undefined {
  // An element may be an override key instead of a GUID. If it is not a known key, it is taken as
  // the GUID.
  const guid = context.overrideKeyToGuid.get(element) ?? element
  const change = context.changeMap.get(guid)
  const targetId = context.guidToNodeId.get(guid) ?? symbolNodeIdOf(context, change)
  const found = locateOverrideTarget(context, fromId, guid, targetId, change)
  if (found) return found
  // A wrapper around a single child may be missing from the path.
  const childIds = context.graph.getNode(fromId)?.childIds ?? []
  // Repeats the search one level down as long as there is exactly one child. With several, it
  // would be unclear which one the path skipped.
  return childIds.length === 1 ? resolvePathElement(context, childIds[0]!, element) : undefined
}

/** Finds the clone of the target below a node, by ever looser criteria. */
export function locateOverrideTarget(
  context: InstanceResolutionContext,
  fromId: NodeId,
  guid: GuidText,
  targetId: NodeId | undefined,
  change: NodeChange | undefined,
): NodeId | undefined {
  const { graph } = context
  // Without a target node there is no component link to compare, which leaves name and type as the
  // sole criteria.
  if (!targetId) return findUniqueByNameAndType(context, fromId, change?.name, change?.type)
  if (graph.getNode(fromId)?.componentId === targetId) return fromId
  return (
    followComponentPath(context, fromId, targetId) ??
    findComponentDescendant(context, fromId, targetId) ??
    matchBySiblingOrder(context, fromId, targetId, guid) ??
    findUniqueByNameAndType(context, fromId, change?.name, change?.type)
  )
}

/** Finds the node whose position in the tree matches the target's position in the source. */
export function followComponentPath(
  context: InstanceResolutionContext,
  fromId: NodeId,
  targetId: NodeId,
): NodeId | undefined {
  // In a deeply nested instance the target lies several links up the chain.
  for (const source of componentChain(context.graph, fromId).slice(1)) {
    const path = childPathToComponentNode(context, source.id, targetId)
    // The first source that contains the target decides. If the instance has no node at that
    // position, the result is undefined and sources further up are not tried.
    if (path) return nodeAtPath(context.graph, fromId, path)?.id
  }
}

/**
 * Gives child indices from the start node to the target or an instance of it. [1, 0] means the
 * first child of the second child, and an empty path the start node itself.
 */
export function childPathToComponentNode(
  context: InstanceResolutionContext,
  fromId: NodeId,
  targetId: NodeId,
): ChildPath | undefined {
  const { childPaths } = context.pathCaches
  function search(id: NodeId): ChildPath | undefined {
    countWork(context, 'visit')
    const node = context.graph.getNode(id)
    if (id === targetId || node?.componentId === targetId) return []
    for (const [index, childId] of node?.childIds.entries() ?? []) {
      const path = search(childId)
      if (path) return [index, ...path]
    }
  }
  const key = `${fromId}|${targetId}`
  // Failed searches are stored as undefined, so the test uses has. Testing the value would repeat
  // the whole walk for each failure.
  if (!childPaths.has(key)) childPaths.set(key, search(fromId))
  return childPaths.get(key)
}

/**
 * Remembers successes only. A failed search runs again on the next call and may find nodes created
 * in the meantime.
 */
export function findComponentDescendant(
  context: InstanceResolutionContext,
  fromId: NodeId,
  targetId: NodeId,
): NodeId | undefined {
  const { componentDescendants } = context.pathCaches
  const key = `${fromId}|${targetId}`
  const cached = context.graph.getNode(componentDescendants.get(key) ?? '')
  const found = cached?.id ?? searchDescendants(context, fromId, targetId)
  if (found) componentDescendants.set(key, found)
  return found
}

function searchDescendants(
  context: InstanceResolutionContext,
  fromId: NodeId,
  targetId: NodeId,
): NodeId | undefined {
  const children = context.graph.getChildren(fromId)
  countWork(context, 'search', children.length)
  const clone = children.find(({ componentId }) => componentId === targetId)
  if (clone) return clone.id
  // No child links to the target directly, so one with the same root component is accepted,
  // provided it is the only one. Two or more are ambiguous, and the search moves on to the levels
  // below.
  const root = rootOf(context, targetId)
  const relatives = children.filter(({ componentId }) => hasRoot(context, componentId, root))
  if (relatives.length === 1) return relatives[0]!.id
  for (const child of children) {
    const found = findComponentDescendant(context, child.id, targetId)
    if (found) return found
  }
}

/** Tells instances of one component under one parent apart by their order from the top left. */
export function matchBySiblingOrder(
  context: InstanceResolutionContext,
  fromId: NodeId,
  targetId: NodeId,
  guid: GuidText,
): NodeId | undefined {
  // The index comes from the imported changes, not from the graph. A GUID that is no instance with
  // a parent has none.
  const index = siblingInstanceIndex(context, guid)
  if (index === undefined) return undefined
  const { siblingCandidates } = context.pathCaches
  const root = rootOf(context, targetId)
  // Built from the root, so targets that lead to the same root component share one candidate list.
  const key = `${fromId}|${root}`
  // Recloning may have replaced the cached nodes.
  const cached = context.graph.getNode(siblingCandidates.get(key)?.[index] ?? '')
  if (cached) return cached.id
  const nodes = subtreeNodes(context.graph, [fromId])
  countWork(context, 'search', nodes.length)
  // This order must equal the one in siblingInstanceGroups, because an index from there selects a
  // candidate here.
  const candidates = nodes
    .filter(({ componentId }) => hasRoot(context, componentId, root))
    .sort((a, b) => a.y - b.y || a.x - b.x)
    .map(({ id }) => id)
  siblingCandidates.set(key, candidates)
  return candidates[index]
}

export function siblingInstanceIndex(
  context: InstanceResolutionContext,
  guid: GuidText,
): number | undefined {
  // Built on first use from the whole change map, then reused for later lookups.
  context.pathCaches.siblingIndices ??= new Map(
    siblingInstanceGroups(context).flatMap((group) => group.map((id, index) => [id, index])),
  )
  return context.pathCaches.siblingIndices.get(guid)
}

/**
 * Groups instances by parent and component. Three at (0, 50), (100, 0) and (0, 0) are sorted to
 * (0, 0), (100, 0), (0, 50), as y counts before x. A missing transform counts as the origin.
 */
export function siblingInstanceGroups({ changeMap }: InstanceResolutionContext): GuidText[][] {
  const groups = new Map<string, { guid: GuidText; x: number; y: number }[]>()
  for (const [guid, { parentIndex, symbolData, transform }] of changeMap) {
    if (!parentIndex?.guid || !symbolData?.symbolID) continue
    const key = `${guidToString(parentIndex.guid)}|${guidToString(symbolData.symbolID)}`
    const group = groups.get(key) ?? []
    group.push({ guid, x: transform?.m02 ?? 0, y: transform?.m12 ?? 0 })
    groups.set(key, group)
  }
  return Array.from(groups.values(), (group) =>
    group.sort((a, b) => a.y - b.y || a.x - b.x).map(({ guid }) => guid),
  )
}

export function findUniqueByNameAndType(
  context: InstanceResolutionContext,
  fromId: NodeId,
  name: string | undefined,
  type: string | undefined,
): NodeId | undefined {
  if (!name || !type) return undefined
  let found: NodeId | undefined
  for (const node of subtreeOf(context.graph, fromId)) {
    countWork(context, 'search')
    if (node.name !== name || node.type !== type) continue
    // A second match makes the name ambiguous, so the search gives up instead of taking the first.
    if (found) return undefined
    found = node.id
  }
  return found
}

function rootOf(context: InstanceResolutionContext, id: NodeId): NodeId {
  return context.preComputedRoot.get(id) ?? componentRootOf(context, id)
}

function hasRoot(context: InstanceResolutionContext, id: NodeId | null, root: NodeId): boolean {
  // Nodes without a component link have no root and never match.
  return id ? rootOf(context, id) === root : false
}
