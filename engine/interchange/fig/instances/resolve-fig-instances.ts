import { ownerOf } from '../../../document/graph/instance-links'
import type { FindOverrideKeys } from '../../../document/graph/outer-edits'
import { recordCopyEdits } from '../../../document/graph/own-edits'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import {
  ancestorsOf,
  closestNode,
  existingNodes,
  subtreeNodes,
} from '../../../document/graph/traversal'
import { copyIdOfKey } from '../../../document/records/component-fields'
import type { NodeId } from '../../../document/records/node-id'
import { keysOf, pickKeys } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { type GuidText, guidToString } from '../../kiwi/guid'
import type { Blobs } from '../../kiwi/node-change'
import { buildAssetKeyMap, type ChangeMap } from '../import/change-maps'
import { propValueToText } from '../import/component-fields'
import { variableValuePatch } from '../values/variable-fields'
import type { InstanceResolutionContext } from './context'
import { resolveComponent, resolveInstance } from './fill-instance'
import { checkExpansion, nodeLimitFor } from './node-limit'
import { storedInstanceOf } from './stored-instance'

/**
 * Fills imported instances, in the whole graph or under the given roots, with copies of their
 * components' content, and applies how the file says that each one differs. Throws when that takes
 * far more nodes than a design needs.
 */
export function resolveFigInstances(
  graph: SceneGraph,
  changeMap: ChangeMap,
  guidToNodeId: ReadonlyMap<GuidText, NodeId>,
  blobs: Blobs = [],
  rootIds: readonly NodeId[] = [graph.rootId],
): void {
  const context: InstanceResolutionContext = {
    graph,
    changeMap,
    guidToNodeId,
    blobs,
    assetKeyMap: buildAssetKeyMap(changeMap),
    propertyDefaults: readPropertyDefaults(changeMap),
    overrideKeys: readOverrideKeys(changeMap),
    nodeLimit: nodeLimitFor(graph, changeMap.size),
    repeatedOverrides: 0,
    resolved: new Map(),
    ownLayers: new Map(),
    nestedLayers: new Map(),
    overridesInside: new Map(),
    located: new Map(),
    editedCopies: new Map(),
  }
  checkExpansion(context, rootIds)
  const imported = subtreeNodes(graph, rootIds)
  for (const node of imported) emptySyncedInstance(context, node)
  // Where components hold each other, the result depends on the order. Components come first, so
  // that it does not depend on which pages are populated.
  for (const node of imported) if (node.type === 'COMPONENT') resolveComponent(context, node)
  for (const node of imported) resolveInstance(context, node)
  for (const node of subtreeNodes(graph, rootIds)) {
    const owner = applyBoundNumberVariables(graph, node) && ownerOf(graph, node)
    if (owner) context.editedCopies.get(owner)?.push(node)
  }
  recordEditedCopies(graph, context.editedCopies)
}

function recordEditedCopies(
  graph: SceneGraph,
  editedCopies: InstanceResolutionContext['editedCopies'],
): void {
  // Searching all overrides of an outer instance for each swap in it would take quadratic time.
  const keysByOwner = new Map<SceneNode, ReadonlyMap<SceneNode, string[]>>()
  const findOverrideKeys: FindOverrideKeys = (owner, node) => {
    const keys = keysByOwner.get(owner) ?? groupOverrideKeys(graph, owner)
    keysByOwner.set(owner, keys)
    return keys.get(node) ?? []
  }
  for (const [instance, copies] of editedCopies) {
    recordCopyEdits(graph, instance, copies, findOverrideKeys)
    keysByOwner.delete(instance)
  }
}

/** The keys of the owner's overrides by the nodes that they concern and the ancestors of these. */
function groupOverrideKeys(graph: SceneGraph, owner: SceneNode): Map<SceneNode, string[]> {
  const groups = new Map<SceneNode, string[]>()
  for (const key of Object.keys(owner.overrides)) {
    const id = copyIdOfKey(key) || owner.id
    for (const node of [...existingNodes(graph, [id]), ...ancestorsOf(graph, id)]) {
      const keys = groups.get(node)
      if (keys) keys.push(key)
      else groups.set(node, [key])
    }
  }
  return groups
}

function readPropertyDefaults(changeMap: ChangeMap): Map<GuidText, string> {
  const defaults = new Map<GuidText, string>()
  for (const { componentPropDefs = [] } of changeMap.values()) {
    for (const { id, initialValue } of componentPropDefs)
      if (id && initialValue) defaults.set(guidToString(id), propValueToText(initialValue))
  }
  return defaults
}

function readOverrideKeys(changeMap: ChangeMap): Map<GuidText, GuidText> {
  const keys = new Map<GuidText, GuidText>()
  for (const [guid, { overrideKey }] of changeMap)
    if (overrideKey) keys.set(guidToString(overrideKey), guid)
  return keys
}

/**
 * An edit of a component also fills its instances on pages that are not populated yet, without what
 * the file stores for them. Edited instances and those in components came from a populated page.
 */
function emptySyncedInstance(context: InstanceResolutionContext, node: SceneNode): void {
  const { graph } = context
  if (node.childIds.length === 0 || !storedInstanceOf(context, node)) return
  const hasOwnContent =
    graph.getChildren(node.id).some(({ source }) => source.format) ||
    Object.keys(node.overrides).some((key) => key.includes(':'))
  if (hasOwnContent || closestNode(graph, node.id, ({ type }) => type === 'COMPONENT')) return
  for (const id of node.childIds) graph.deleteNode(id)
}

/** True when a value changed: the node's variable mode may differ from its component's. */
export function applyBoundNumberVariables(graph: SceneGraph, node: SceneNode): boolean {
  const changes: NodeChanges = {}
  for (const [field, variableId] of Object.entries(node.boundVariables)) {
    const value = graph.resolveNumberVariableForNode(node.id, variableId)
    if (value !== undefined) Object.assign(changes, variableValuePatch(field, value))
  }
  // Setting a font size that the text already has would clear its glyphs.
  const changed = keysOf(changes).filter((field) => changes[field] !== node[field])
  if (changed.length > 0) graph.updateNode(node.id, pickKeys(changes, changed))
  return changed.length > 0
}
