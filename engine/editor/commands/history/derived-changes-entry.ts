import { moveToSlots } from '../../../document/graph/child-slots'
import { assignOverrides } from '../../../document/graph/own-edits'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { ancestorsOf, existingNodes } from '../../../document/graph/traversal'
import { styleLinksOf } from '../../../document/graph/update-node'
import type { InstanceOverrides } from '../../../document/records/component-fields'
import { copyNode } from '../../../document/records/copy-node'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import type { UndoEntry } from '../../../document/undo/undo-manager'
import type { EditorCommandContext } from '../../command-context'
import { type DerivedChanges, oppositeOf } from '../../derived-change-recorder'

/** The entry, extended to revert and repeat the derived changes of the command that records it. */
export function withDerivedChanges(context: EditorCommandContext, entry: UndoEntry): UndoEntry {
  const { graph } = context
  context.instanceEdits.record(graph)
  const changes = context.derivedChanges.take({
    isTextEdited: context.state.editingTextId !== null,
  })
  let undone: DerivedChanges | null = null
  return {
    ...entry,
    forward: () =>
      replay(context, () => {
        entry.forward()
        if (undone) revert(context, undone)
        // Merged entries redo the last one, which was never undone itself.
        else context.instanceEdits.record(graph)
      }),
    inverse: () =>
      replay(context, () => {
        undone = oppositeOf(graph, changes)
        revert(context, changes, entry.inverse)
      }),
  }
}

function replay({ derivedChanges }: EditorCommandContext, run: () => void): void {
  derivedChanges.isReplaying = true
  try {
    run()
  } finally {
    derivedChanges.isReplaying = false
    derivedChanges.discard()
  }
}

function revert(context: EditorCommandContext, changes: DerivedChanges, inverse = () => {}): void {
  restoreNodes(context.graph, changes)
  inverse()
  layOutReverted(context, changes)
  // An edit without an undo entry, such as a step of a drag, can only be recorded from the values.
  context.instanceEdits.record(context.graph)
  restoreOwnEdits(context, changes)
}

/** Restores the exact record of the user's edits, which can't always be told from the values. */
function restoreOwnEdits(
  { graph, derivedChanges }: EditorCommandContext,
  changes: DerivedChanges,
): void {
  // Steps of an edit without an entry of their own, such as typing, may have changed these before.
  const earlierEdits: [SceneNode, InstanceOverrides][] = []
  for (const [id, replaced] of derivedChanges.pending.overrides) {
    const instance = graph.getNode(id)
    if (!instance) continue
    const { overrides } = instance
    const earlier = changes.earlierOverrides.get(id) ?? {}
    const keys = Object.keys(replaced).filter((key) => Object.hasOwn(earlier, key))
    earlierEdits.push([
      instance,
      Object.fromEntries(keys.map((key) => [key, overrides[key] ?? earlier[key]])),
    ])
    // The values that a sync or layout had changed were restored too, which is no edit.
    if (changes.overrides.has(id)) assignOverrides(instance, replaced)
  }
  restoreOverrides(graph, changes)
  for (const [instance, overrides] of earlierEdits) assignOverrides(instance, overrides)
}

function restoreOverrides(graph: SceneGraph, { overwritten, overrides }: DerivedChanges): void {
  for (const node of existingNodes(graph, overwritten.keys())) {
    const values = overwritten.get(node.id)?.overrides
    if (values) node.overrides = { ...values }
  }
  for (const node of existingNodes(graph, overrides.keys()))
    assignOverrides(node, overrides.get(node.id)!)
}

/** Restores what a sync or layout overwrote in nodes, and removes the nodes that a sync added. */
function restoreNodes(graph: SceneGraph, changes: DerivedChanges): void {
  const { overwritten, copyIds } = changes
  graph.preserveSourceMetadataDuring(() => {
    for (const id of overwritten.keys()) restoreDeleted(graph, id, overwritten)
    for (const [id, { childIds = [] }] of overwritten) restoreChildren(graph, id, childIds)
    for (const id of copyIds) graph.deleteNode(id)
    for (const node of existingNodes(graph, overwritten.keys()))
      restoreValues(graph, node, overwritten.get(node.id)!)
    restoreOverrides(graph, changes)
  })
}

function restoreDeleted(
  graph: SceneGraph,
  id: NodeId,
  overwritten: DerivedChanges['overwritten'],
): void {
  const values = overwritten.get(id)
  // Only a deleted node was recorded with its id.
  if (!values?.id || !values.parentId || graph.getNode(id)) return
  restoreDeleted(graph, values.parentId, overwritten)
  const record = copyNode(values as SceneNode)
  graph.createNode(record.type, values.parentId, record)
}

function restoreChildren(graph: SceneGraph, parentId: NodeId, childIds: readonly NodeId[]): void {
  const children = existingNodes(graph, childIds)
  moveToSlots(graph, new Map(children.map(({ id }, index) => [id, { parentId, index }])))
}

function restoreValues(
  graph: SceneGraph,
  node: SceneNode,
  {
    id: _id,
    parentId: _parentId,
    childIds: _childIds,
    source: _source,
    overrides: _overrides,
    ...fields
  }: Partial<SceneNode>,
): void {
  // The sync detached no shared style, so reverting it must not either.
  graph.updateNode(node.id, { ...styleLinksOf(node), ...fields })
}

/**
 * Reruns the layout: an edit without an undo entry, such as hiding a node, may have made the
 * restored values stale.
 */
function layOutReverted(context: EditorCommandContext, { overwritten }: DerivedChanges): void {
  const { graph } = context
  const layoutRootId = (id: NodeId) =>
    ancestorsOf(graph, id).findLast(({ layoutMode }) => layoutMode !== 'NONE')?.id ?? id
  for (const id of new Set([...overwritten.keys()].map(layoutRootId))) context.runLayoutForNode(id)
}
