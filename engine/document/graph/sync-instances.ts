import { type InstanceOverrides, overrideKeyOf } from '../records/component-fields'
import type { NodeId } from '../records/node-id'
import { valuesEqual } from '../records/plain-data'
import type { NodeChanges, NodeFields, SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'
import { copyIntoInstance, getInstances } from './instances'
import {
  copyFieldValues,
  INSTANCE_CHILD_TEXT_FIELDS,
  INSTANCE_SYNCED_FIELDS,
} from './synced-fields'
import { childrenOf, isDescendant } from './traversal'
import { invalidateNodeCaches } from './update-node'

/** The fields that a sync changed, by node. A node whose children only moved has an empty entry. */
export type SyncedChanges = Map<NodeId, NodeChanges>

/** Called before a sync overwrites these fields of a node. */
export type BeforeOverwrite = (node: SceneNode, fields: readonly (keyof SceneNode)[]) => void

interface InstanceSync {
  beforeOverwrite: BeforeOverwrite | undefined
  graph: GraphCore
  overrides: InstanceOverrides
  changed: SyncedChanges
}

const CHILD_FIELDS = [...INSTANCE_SYNCED_FIELDS, ...INSTANCE_CHILD_TEXT_FIELDS]

// The fields are written directly, because an update event would schedule another sync.
function syncFields(
  { graph, overrides, changed, beforeOverwrite }: InstanceSync,
  original: SceneNode,
  copy: SceneNode,
  fields: readonly (keyof NodeFields)[],
  overrideKey: (field: string) => string,
): void {
  const staleFields = fields.filter(
    (field) => !valuesEqual(original[field], copy[field]) && !(overrideKey(field) in overrides),
  )
  if (staleFields.length === 0) return
  beforeOverwrite?.(copy, staleFields)
  const changes = copyFieldValues(original, staleFields)
  invalidateNodeCaches(graph, copy, changes)
  Object.assign(copy, changes)
  changed.set(copy.id, changes)
}

/** The node of the component that a node of the instance stands for. */
function originalIdOf({ overrides }: InstanceSync, copy: SceneNode): NodeId | null {
  const beforeSwap = overrides[overrideKeyOf(copy.id, 'sourceComponentId')]
  return typeof beforeSwap === 'string' ? beforeSwap : copy.componentId
}

/** Orders the copy's children like their originals. Children without an original come first. */
function syncChildOrder(sync: InstanceSync, original: SceneNode, copy: SceneNode): void {
  const positions = new Map<NodeId | null, number>(
    original.childIds.map((id, index) => [id, index]),
  )
  const positionOf = (id: NodeId) => {
    const child = sync.graph.getNode(id)
    return (child && positions.get(originalIdOf(sync, child))) ?? -1
  }
  const sorted = copy.childIds.toSorted((a, b) => positionOf(a) - positionOf(b))
  if (valuesEqual(sorted, copy.childIds)) return
  sync.beforeOverwrite?.(copy, ['childIds'])
  copy.childIds = sorted
  if (!sync.changed.has(copy.id)) sync.changed.set(copy.id, {})
}

function syncInstanceChildren(sync: InstanceSync, original: SceneNode, copy: SceneNode): void {
  const { graph, overrides } = sync
  const matches = new Map(
    childrenOf(graph, copy.id).map((child) => [originalIdOf(sync, child), child]),
  )
  for (const child of childrenOf(graph, original.id)) {
    const match = matches.get(child.id)
    if (!match) {
      copyIntoInstance(graph, child, copy.id)
      continue
    }
    // A swapped instance follows its new component. Syncing it here would overwrite its size and
    // paints with those of the original.
    if (overrideKeyOf(match.id, 'componentId') in overrides) continue
    syncFields(sync, child, match, CHILD_FIELDS, (field) => overrideKeyOf(match.id, field))
    if (child.childIds.length > 0) syncInstanceChildren(sync, child, match)
  }
  syncChildOrder(sync, original, copy)
}

export function syncInstances(
  graph: GraphCore,
  componentId: NodeId,
  beforeOverwrite?: BeforeOverwrite,
): SyncedChanges {
  const changed: SyncedChanges = new Map()
  const component = graph.getNode(componentId)
  if (component?.type !== 'COMPONENT') return changed
  for (const instance of getInstances(graph, componentId)) {
    // A paste or a drop can put an instance into its own component, where it would copy itself
    // forever.
    if (isDescendant(graph, instance.id, componentId)) continue
    const sync = { graph, overrides: instance.overrides, changed, beforeOverwrite }
    syncFields(sync, component, instance, INSTANCE_SYNCED_FIELDS, (field) => field)
    syncInstanceChildren(sync, component, instance)
  }
  return changed
}
