import { parentOf } from '../geometry/node-transform'
import {
  type ComponentPropertyReference,
  type InstanceOverrides,
  nodeIdsOfField,
  overrideKeyOf,
} from '../records/component-fields'
import type { NodeId } from '../records/node-id'
import { definedEntries, valuesEqual } from '../records/plain-data'
import type { NodeChanges, NodeFields, SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'
import {
  contentFieldsOf,
  GEOMETRY_FIELDS,
  inheritedGeometry,
  inheritedValue,
  type TextFitter,
} from './inherited-fields'
import {
  copiesByOriginal,
  followsComponent,
  isInOriginalParent,
  originalIdOf,
  originalOf,
  ownerOf,
  ownerOfContent,
} from './instance-links'
import { type FindOverrideKeys, type OuterEdits, outerEditsOf, withOuterEdits } from './outer-edits'
import { INSTANCE_SYNCED_FIELDS } from './synced-fields'
import { childrenOf, descendantsOf, existingNodes } from './traversal'

// What the user changes in an instance is recorded in the `overrides` of the instance that owns the
// node. A sync derives everything else from the component.

type Field = keyof NodeFields

interface RecordOptions {
  fitText?: TextFitter
  /** The parent was resized too, which rounds the boxes of its children. */
  isParentResized?: boolean
}

const PROPERTY_FIELDS: { [Name in ComponentPropertyReference['field']]?: Field } = {
  TEXT: 'text',
  VISIBLE: 'visible',
}

/** The key that keeps a sync from copying an original again whose copy the user deleted. */
export function removalKeyOf(originalId: NodeId): string {
  return overrideKeyOf(originalId, 'removed')
}

/** The component's nodes whose copies the user deleted from the instance. */
export function removedOriginals(graph: GraphCore, { overrides }: SceneNode): SceneNode[] {
  return existingNodes(graph, nodeIdsOfField(overrides, 'removed'))
}

/** The key in the owner's overrides for a field of the owner or of a copy in it. */
export function ownFieldKey(owner: SceneNode, node: SceneNode, field: string): string {
  return node === owner ? field : overrideKeyOf(node.id, field)
}

export function replaceOverrides(
  graph: GraphCore,
  instance: SceneNode,
  overrides: InstanceOverrides,
): void {
  const removed = Object.keys(instance.overrides).map((key) => [key, undefined])
  setOverrides(graph, instance, { ...Object.fromEntries(removed), ...overrides })
}

/** Merges the changes into the instance's overrides; an undefined value removes its key. */
export function setOverrides(
  graph: GraphCore,
  instance: SceneNode,
  changes: Readonly<InstanceOverrides>,
): void {
  graph.emitter.emit('node:overridesWillUpdate', instance, Object.keys(changes))
  assignOverrides(instance, changes)
}

/** Changes the record in place: with a copy for each edit, editing many layers takes quadratic time. */
export function assignOverrides(
  { overrides }: SceneNode,
  changes: Readonly<InstanceOverrides>,
): void {
  for (const [key, value] of Object.entries(changes)) {
    if (value === undefined) delete overrides[key]
    else overrides[key] = value
  }
}

/** Records which of these fields differ from the component, after the user changed them. */
export function recordFieldEdits(
  graph: GraphCore,
  node: SceneNode,
  fields: ReadonlySet<Field>,
  options: RecordOptions = {},
): void {
  if (followsComponent(graph, node))
    setOverrides(graph, node, instanceEdits(graph, node, outerEditsOf(graph, node), fields))
  const owner = ownerOf(graph, node)
  const original = owner && originalOf(graph, owner, node)
  if (!original) return
  const copy = { owner, original, copy: node, outerEdits: outerEditsOf(graph, owner) }
  setOverrides(graph, owner, contentEdits(graph, copy, fields, options))
}

/** Records that a node was created or moved by the user. */
export function recordPlacement(graph: GraphCore, node: SceneNode): void {
  const owner = ownerOf(graph, node)
  if (!owner) return
  const original = originalOf(graph, owner, node)
  if (original) {
    setOverrides(graph, owner, {
      ...placementEdits(graph, owner, original, node),
      [removalKeyOf(original.id)]: undefined,
    })
  } else if (node.type === 'INSTANCE') {
    // Without this, a sync would take it for a copy once its component is deleted.
    setOverrides(graph, owner, { [overrideKeyOf(node.id, 'sourceComponentId')]: null })
  }
}

/** Records whether the children's order differs from the component's. */
export function recordChildOrder(graph: GraphCore, parent: SceneNode): void {
  const owner = ownerOfContent(graph, parent)
  if (owner) setOverrides(graph, owner, orderEdits(graph, owner, parent))
}

/** Records that the user deleted the node from the instance or moved it out of it. */
export function recordRemoval(
  graph: GraphCore,
  owner: SceneNode,
  node: SceneNode,
  remainingCopies: ReadonlyMap<NodeId, SceneNode> = copiesByOriginal(graph, owner),
): void {
  const original = originalOf(graph, owner, node)
  if (original && !remainingCopies.has(original.id))
    setOverrides(graph, owner, { [removalKeyOf(original.id)]: true })
}

/**
 * Records everything in which an instance differs from its component, so that later syncs keep it.
 * For an instance without a record of its own, such as one taken out of another instance.
 */
export function recordOwnEdits(
  graph: GraphCore,
  instance: SceneNode,
  options: RecordOptions = {},
): void {
  const component = graph.getNode(instance.componentId ?? '')
  if (component?.type !== 'COMPONENT') return
  const copies = copiesByOriginal(graph, instance)
  const outerEdits = outerEditsOf(graph, instance)
  const edits = instanceEdits(graph, instance, outerEdits)
  function visit(originalParent: SceneNode, parent: SceneNode | undefined): void {
    if (parent) Object.assign(edits, orderEdits(graph, instance, parent))
    for (const original of childrenOf(graph, originalParent.id)) {
      const copy = copies.get(original.id)
      if (copy) {
        Object.assign(edits, placementEdits(graph, instance, original, copy))
        Object.assign(
          edits,
          contentEdits(graph, { owner: instance, original, copy, outerEdits }, null, options),
        )
      } else if (parent) {
        edits[removalKeyOf(original.id)] = true
      }
      if (!copy || !followsComponent(graph, copy)) visit(original, copy)
    }
  }
  visit(component, instance)
  setOverrides(graph, instance, edits)
}

/** Like `recordOwnEdits`, where only the instance itself and these copies can differ. */
export function recordCopyEdits(
  graph: GraphCore,
  instance: SceneNode,
  copies: Iterable<SceneNode>,
  findOverrideKeys?: FindOverrideKeys,
): void {
  const outerEdits = outerEditsOf(graph, instance, findOverrideKeys)
  const edits = definedEntries(instanceEdits(graph, instance, outerEdits))
  // Content that equals the component's may still lack an outer component's edits.
  const differing = outerEdits.size > 0 ? descendantsOf(graph, instance.id) : copies
  for (const copy of differing) {
    const original = originalOf(graph, instance, copy)
    if (!original) continue
    Object.assign(
      edits,
      contentEdits(graph, { owner: instance, original, copy, outerEdits }, null, {}),
    )
  }
  setOverrides(graph, instance, edits)
}

function instanceEdits(
  graph: GraphCore,
  instance: SceneNode,
  outerEdits: OuterEdits,
  fields: ReadonlySet<Field> | null = null,
): InstanceOverrides {
  const component = graph.getNode(instance.componentId ?? '')
  const edits: InstanceOverrides = {}
  if (component?.type !== 'COMPONENT') return edits
  const inherited = withOuterEdits(outerEdits, component)
  for (const field of INSTANCE_SYNCED_FIELDS) {
    if (!fields || fields.has(field))
      edits[field] = valuesEqual(inherited[field], instance[field]) ? undefined : true
  }
  return edits
}

interface OwnedCopy {
  owner: SceneNode
  original: SceneNode
  copy: SceneNode
  /** The edits of outer components that apply in the owner. */
  outerEdits: OuterEdits
}

function contentEdits(
  graph: GraphCore,
  { owner, original, copy, outerEdits }: OwnedCopy,
  fields: ReadonlySet<Field> | null,
  { fitText, isParentResized = false }: RecordOptions,
): InstanceOverrides {
  const edits: InstanceOverrides = {}
  const record = (field: Field, isOwn: boolean) => {
    if (!isOwn && !fields) return
    const value = isOwn ? copy[field] : undefined
    edits[overrideKeyOf(copy.id, field)] = typeof value === 'object' ? true : value
  }
  const isChanged = (field: Field) => !fields || fields.has(field)
  const assigned = assignedFields(graph, original, copy)
  const edited = withOuterEdits(outerEdits, original)
  for (const field of contentFieldsOf(graph, copy)) {
    if (!isChanged(field)) continue
    const isOwn = !valuesEqual(inheritedValue(edited, field), copy[field])
    record(field, isOwn || assigned.includes(field))
  }
  const geometryFields = GEOMETRY_FIELDS.filter(isChanged)
  if (geometryFields.length === 0) return edits
  const inherited = inheritedGeometry(graph, owner, original, copy, { fitText })
  if (copy.type === 'TEXT' && inherited.width !== copy.width) {
    // The height that fits the text at its own width is no edit.
    const { height } = inheritedGeometry(graph, owner, original, copy, {
      fitText,
      hasOwnWidth: true,
    })
    inherited.height = height
  }
  if (isParentResized && isSameBox(inherited, copy)) return edits
  for (const field of geometryFields)
    record(field, field in inherited && !valuesEqual(inherited[field], copy[field]))
  return edits
}

/** Whether the boxes differ only by rounding to whole units. */
function isSameBox(inherited: NodeChanges, copy: SceneNode): boolean {
  return (['x', 'y', 'width', 'height'] as const).every(
    (field) => Math.abs((inherited[field] ?? copy[field]) - copy[field]) <= 1,
  )
}

/** The ids of the properties to which the user, and not an outer component, assigned a value. */
export function ownAssignments(graph: GraphCore, instance: SceneNode): string[] {
  const owner = ownerOf(graph, instance)
  const original = owner && originalOf(graph, owner, instance)
  const inherited = original?.componentPropertyAssignments ?? {}
  const { componentPropertyAssignments: assignments } = instance
  return Object.keys(assignments).filter((id) => assignments[id] !== inherited[id])
}

/** The fields that show a property to which the instance assigns a value. */
function assignedFields(graph: GraphCore, original: SceneNode, copy: SceneNode): Field[] {
  if (original.componentPropertyReferences.length === 0) return []
  let instance = parentOf(copy, graph)
  while (instance && instance.type !== 'INSTANCE') instance = parentOf(instance, graph)
  const assignedIds = instance ? ownAssignments(graph, instance) : []
  return original.componentPropertyReferences.flatMap(({ propertyId, field }) =>
    assignedIds.includes(propertyId) ? (PROPERTY_FIELDS[field] ?? []) : [],
  )
}

function placementEdits(
  graph: GraphCore,
  owner: SceneNode,
  original: SceneNode,
  copy: SceneNode,
): InstanceOverrides {
  const isOwn = !isInOriginalParent(graph, owner, original, copy)
  return { [overrideKeyOf(copy.id, 'parentId')]: isOwn || undefined }
}

function orderEdits(graph: GraphCore, owner: SceneNode, parent: SceneNode): InstanceOverrides {
  const original =
    parent === owner ? graph.getNode(owner.componentId ?? '') : originalOf(graph, owner, parent)
  if (!original) return {}
  const originalPositions = new Map(original.childIds.map((id, index) => [id, index]))
  const positions = childrenOf(graph, parent.id).flatMap(
    (child) => originalPositions.get(originalIdOf(graph, owner, child) ?? '') ?? [],
  )
  const isOwn = positions.some((position, index) => position < (positions[index - 1] ?? 0))
  return { [ownFieldKey(owner, parent, 'childIds')]: isOwn || undefined }
}
