import { dropStaleOutlines } from '../geometry/stale-outlines'
import { overrideKeyOf } from '../records/component-fields'
import type { NodeId } from '../records/node-id'
import { keysOf, pickKeys, valuesEqual } from '../records/plain-data'
import type { NodeChanges, SceneNode } from '../records/scene-node'
import { followTextEdit } from '../text/style-runs'
import {
  arrangeChildren,
  type ContentSync,
  type CopyPair,
  findCopies,
  removeOrphans,
} from './arrange-content'
import type { GraphCore } from './graph-core'
import {
  contentFieldsOf,
  inheritedGeometry,
  inheritedValue,
  type TextFitter,
} from './inherited-fields'
import { indexInstance, unindexInstance } from './instance-index'
import { followsComponent, originalIdsOf, ownerOf } from './instance-links'
import { getInstances } from './instances'
import { type OuterEdits, outerEditsOf, withOuterEdits } from './outer-edits'
import { copyFieldValue, INSTANCE_SYNCED_FIELDS } from './synced-fields'
import { ancestorsOf, childrenOf } from './traversal'
import { invalidateNodeCaches } from './update-node'

/** The fields that a sync changed, by node. A node whose children only moved has an empty entry. */
export type SyncedChanges = Map<NodeId, NodeChanges>

export interface SyncOptions {
  /** The nodes, originals or copies, that may differ. By default everything is compared. */
  changedIds?: ReadonlySet<NodeId>
  /** The changed nodes and their ancestors. */
  aroundIds?: ReadonlySet<NodeId>
  fitText?: TextFitter
  /** Collects the instances that lie inside their own component, which are not synced. */
  blockedIds?: Set<NodeId>
}

type InstanceSync = ContentSync & SyncOptions & { outerEdits: OuterEdits }

/** Derives every instance of the component again, without update events. */
export function syncInstances(
  graph: GraphCore,
  componentId: NodeId,
  options?: SyncOptions,
): SyncedChanges {
  const changed: SyncedChanges = new Map()
  for (const instance of getInstances(graph, componentId))
    syncInstance(graph, instance, options, changed)
  return changed
}

/** Derives an instance from its component and its overrides, and adds to `changed`. */
export function syncInstance(
  graph: GraphCore,
  instance: SceneNode,
  options: SyncOptions = {},
  changed: SyncedChanges = new Map(),
): SyncedChanges {
  const component = graph.getNode(instance.componentId ?? '')
  // The sync of another instance may have deleted this one.
  if (component?.type !== 'COMPONENT' || !graph.getNode(instance.id)) return changed
  if (containsItself(graph, instance, component)) {
    options.blockedIds?.add(instance.id)
    return changed
  }
  return deriveContent({ ...options, graph, component, instance, changed })
}

/** Like `syncInstance`, but without its check for components that contain each other. */
export function deriveContent(options: ContentSync & SyncOptions): SyncedChanges {
  const { graph, component, instance, changed } = options
  const sync = { ...options, outerEdits: outerEditsOf(graph, instance) }
  // Any change of the component can give an outer component's edit another target.
  if (originalIdsOf(graph, instance).length > 0) {
    sync.changedIds = undefined
    sync.aroundIds = undefined
  }
  // Comparing children misses a copy that the user moved elsewhere before its original was deleted.
  if (Object.keys(instance.overrides).some((key) => key.endsWith(':parentId'))) findCopies(sync)
  const isResized = isChanged(sync, component, instance) && inheritInstanceFields(sync)
  syncChildren(sync, component, instance, isResized)
  removeOrphans(sync)
  return changed
}

/** Content that is copied from around the instance would copy itself without end. */
function containsItself(graph: GraphCore, instance: SceneNode, component: SceneNode): boolean {
  const ancestors = new Set(ancestorsOf(graph, instance.id))
  if (![...ancestors].some(({ type }) => type === 'COMPONENT')) return false
  const visited = new Set<SceneNode>()
  function isCopiedFromAncestor(node: SceneNode): boolean {
    if (ancestors.has(node)) return true
    if (visited.has(node)) return false
    visited.add(node)
    const source = sourceOf(graph, node)
    return (
      (source !== undefined && isCopiedFromAncestor(source)) ||
      childrenOf(graph, node.id).some(isCopiedFromAncestor)
    )
  }
  return isCopiedFromAncestor(component)
}

/** The component or original from whose content that of `node` is copied. */
function sourceOf(graph: GraphCore, node: SceneNode): SceneNode | undefined {
  // The content of a detached instance is linked too, but follows nothing.
  const isCopy = node.type === 'INSTANCE' || ownerOf(graph, node) !== undefined
  return isCopy ? graph.getNode(node.componentId ?? '') : undefined
}

function isChanged({ changedIds }: SyncOptions, original: SceneNode, copy: SceneNode): boolean {
  return !changedIds || changedIds.has(original.id) || changedIds.has(copy.id)
}

function isAroundChange({ aroundIds }: SyncOptions, original: SceneNode, copy: SceneNode): boolean {
  return !aroundIds || aroundIds.has(original.id) || aroundIds.has(copy.id)
}

function syncChildren(
  sync: InstanceSync,
  original: SceneNode,
  copy: SceneNode,
  isResized: boolean,
): void {
  if (!isResized && !isAroundChange(sync, original, copy)) return
  for (const pair of arrangeChildren(sync, original, copy)) {
    const isStale = pair.isNew || isResized || isChanged(sync, pair.original, pair.copy)
    const isChildResized = isStale && inheritContentFields(sync, pair)
    if (!followsComponent(sync.graph, pair.copy))
      syncChildren(sync, pair.original, pair.copy, pair.isNew || isChildResized)
    else if (!sync.aroundIds || sync.aroundIds.has(pair.original.id))
      syncInstance(sync.graph, pair.copy, pickKeys(sync, ['fitText', 'blockedIds']), sync.changed)
  }
}

/** Returns whether the children have to be compared too. */
function inheritInstanceFields(sync: InstanceSync): boolean {
  const { instance } = sync
  const component = withOuterEdits(sync.outerEdits, sync.component)
  const changes: NodeChanges = {}
  for (const field of INSTANCE_SYNCED_FIELDS) {
    if (
      !valuesEqual(component[field], instance[field]) &&
      !Object.hasOwn(instance.overrides, field)
    )
      copyFieldValue(changes, component, field)
  }
  return writeChanges(sync, instance, changes)
}

/** Returns whether the children have to be compared too. */
function inheritContentFields(sync: InstanceSync, pair: CopyPair): boolean {
  const { graph, instance, fitText } = sync
  const { copy, isNew } = pair
  const original = withOuterEdits(sync.outerEdits, pair.original)
  const isOwn = (field: string) => Object.hasOwn(instance.overrides, overrideKeyOf(copy.id, field))
  const changes: NodeChanges = {}
  for (const field of isNew && original === pair.original ? [] : contentFieldsOf(graph, copy)) {
    // Most values are equal, and there are a hundred for each node.
    if (original[field] === copy[field]) continue
    if (!valuesEqual(inheritedValue(original, field), copy[field]) && !isOwn(field))
      copyFieldValue(changes, original, field)
  }
  if (changes.type) changes.type = inheritedValue(original, 'type')
  if (isOwn('text')) delete changes.styleRuns
  else if (changes.text !== undefined && isOwn('styleRuns'))
    changes.styleRuns = followTextEdit(copy.styleRuns, copy.text, changes.text)
  const isAffected = writeChanges(sync, copy, dropStaleOutlines(copy, changes))

  const geometry = inheritedGeometry(graph, instance, pair.original, copy, {
    fitText,
    hasOwnWidth: isOwn('width'),
  })
  const staleFields = keysOf(geometry).filter(
    (field) => !valuesEqual(geometry[field], copy[field]) && !isOwn(field),
  )
  return writeChanges(sync, copy, structuredClone(pickKeys(geometry, staleFields))) || isAffected
}

// A group's children are scaled with it; those of a frame keep their constraints.
const FIELDS_AFFECTING_CHILDREN = ['type', 'width', 'height', 'layoutMode'] as const

// The fields are written directly, because an update event would schedule another sync.
function writeChanges(
  { graph, changed }: ContentSync,
  node: SceneNode,
  changes: NodeChanges,
): boolean {
  const fields = keysOf(changes)
  if (fields.length === 0) return false
  graph.emitter.emit('node:derivedWillUpdate', node, [...fields, 'figmaDerivedTextGlyphs'])
  invalidateNodeCaches(graph, node, changes)
  if (changes.type) unindexInstance(graph, node)
  Object.assign(node, changes)
  if (changes.type) indexInstance(graph, node)
  changed.set(node.id, { ...changed.get(node.id), ...changes })
  return FIELDS_AFFECTING_CHILDREN.some((field) => field in changes)
}
