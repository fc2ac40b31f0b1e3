import {
  followsComponent,
  originalIdOf,
  ownerOf,
  ownerOfContent,
} from '../../../document/graph/instance-links'
import { removedOriginals } from '../../../document/graph/own-edits'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { descendantsOf, enclosingInstances } from '../../../document/graph/traversal'
import type { SceneNode } from '../../../document/records/scene-node'
import { type GUID, parseStrictGuid } from '../../kiwi/guid'
import { assignExportGuid, type FigExportContext } from './export-context'

/** A copy inside an instance, with the path by which the format refers to it. */
export interface ContentCopy {
  copy: SceneNode
  original: SceneNode
  guids: GUID[]
}

export function findContentCopies(context: FigExportContext, instance: SceneNode): ContentCopy[] {
  return descendantsOf(context.graph, instance.id).flatMap((copy) => {
    const original = readOriginalOf(context.graph, instance, copy)
    const guids = original && overridePathOf(context, instance, copy)
    return guids ? [{ copy, original, guids }] : []
  })
}

/**
 * The node that a reader copies. A nested instance and its content are copies of those in the outer
 * component, but written alone it is filled from its own component.
 */
function readOriginalOf(
  graph: SceneGraph,
  instance: SceneNode,
  copy: SceneNode,
): SceneNode | undefined {
  const original = sourceOf(graph, copy)
  const owner = ownerOf(graph, copy)
  const isOwn = !owner || owner.id === instance.id || graph.isDescendant(owner.id, instance.id)
  const outer = isOwn ? undefined : sourceOf(graph, instance)
  return outer && original ? readOriginalOf(graph, outer, original) : original
}

/** One GUID for each nested instance on the way from the instance to the node, then the node's. */
export function overridePathOf(
  context: FigExportContext,
  instance: SceneNode,
  node: SceneNode,
): GUID[] | undefined {
  const { graph } = context
  const guids: GUID[] = []
  for (const step of [node, ...enclosingInstances(graph, node.parentId ?? '')]) {
    if (step.id === instance.id) break
    const original = componentNodeOf(graph, step)
    const guid =
      original && (parseStrictGuid(original.overrideKey) ?? assignExportGuid(context, original.id))
    if (!guid) return undefined
    guids.unshift(guid)
  }
  return guids
}

/**
 * The component's node that `copy` was cloned from, directly or through other clones. Undefined if
 * it stands for a layer that was added to an instance.
 */
export function componentNodeOf(graph: SceneGraph, copy: SceneNode): SceneNode | undefined {
  const visited = new Set<SceneNode>()
  let node: SceneNode | undefined = copy
  while (node && enclosingInstances(graph, node.parentId ?? '').length > 0) {
    if (visited.has(node)) return undefined
    visited.add(node)
    node = sourceOf(graph, node)
  }
  return node
}

/** The node that this one was copied from, also after a swap. */
function sourceOf(graph: SceneGraph, node: SceneNode): SceneNode | undefined {
  const owner = ownerOf(graph, node)
  return owner && graph.getNode(originalIdOf(graph, owner, node) ?? '')
}

/** The paths of deleted layers. A nested instance lacks those deleted from its original, too. */
export function removedPaths(context: FigExportContext, instance: SceneNode): GUID[][] {
  const { graph } = context
  const owner = ownerOfContent(graph, instance)
  if (!owner) return []
  const source = owner.id === instance.id ? undefined : sourceOf(graph, instance)
  // A swapped instance records what was deleted from it. The owner lists what its previous content lacked.
  const swapped = descendantsOf(graph, instance.id).filter(
    (nested) => followsComponent(graph, nested) && ownerOf(graph, nested)?.id === owner.id,
  )
  const replacedIds = swapped.flatMap((nested) => sourceOf(graph, nested)?.id ?? [])
  const paths = removedOriginals(graph, owner).flatMap((original) => {
    if (source && !graph.isDescendant(original.id, source.id)) return []
    if (replacedIds.some((id) => graph.isDescendant(original.id, id))) return []
    const guids = overridePathOf(context, source ?? instance, original)
    return guids ? [guids] : []
  })
  for (const nested of swapped) {
    const guids = overridePathOf(context, instance, nested)
    if (guids) paths.push(...removedPaths(context, nested).map((path) => [...guids, ...path]))
  }
  return source ? [...paths, ...removedPaths(context, source)] : paths
}
