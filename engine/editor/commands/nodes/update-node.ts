import { existingNodes } from '../../../document/graph/traversal'
import { withInvalidatedFields } from '../../../document/graph/update-node'
import { clamp } from '../../../document/records/clamp'
import type { NodeId } from '../../../document/records/node-id'
import { keysOf, pickKeys } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { withSameSide } from '../../../document/text/text-alignment'
import type { UndoEntry } from '../../../document/undo/undo-manager'
import type { EditorCommandContext } from '../../command-context'
import { changesEntry } from '../history/changes-entry'
import { recordWithTextEdit } from '../text/text-editing'
import { withReleasedTextBox, withTextAutoResize, withWrappedText } from './text-auto-resize'

/** Data that the graph drops on its own during an update, and that undo must bring back. */
const DROPPED_FIELDS = ['boundVariables', 'figmaDerivedTextGlyphs'] as const

/** Returns the changes as they were applied. */
function applyUpdate(
  context: EditorCommandContext,
  node: SceneNode,
  requested: NodeChanges,
): NodeChanges {
  const edit = withWrappedText(node, withReleasedTextBox(node, withSameSide(node, requested)))
  const changes = withInvalidatedFields(node, withTextAutoResize(node, edit))
  context.graph.updateNode(node.id, changes)
  context.runLayoutForNode(node.id)
  return changes
}

/** Updates the node, refits an auto-sizing text and runs the layout. Records no undo entry. */
export function updateNode(context: EditorCommandContext, id: NodeId, changes: NodeChanges): void {
  const node = context.graph.getNode(id)
  if (node) applyUpdate(context, node, changes)
}

export function updateNodeWithUndo(
  context: EditorCommandContext,
  id: NodeId,
  changes: NodeChanges,
  label = 'Update',
): void {
  const node = context.graph.getNode(id)
  if (!node) return
  recordWithTextEdit(context, node, () => applyRecordedUpdate(context, node, changes, label))
  context.requestRender()
}

/** Returns the undo entry of the update. */
function applyRecordedUpdate(
  context: EditorCommandContext,
  node: SceneNode,
  changes: NodeChanges,
  label: string,
): UndoEntry {
  const { id } = node
  const previous = { ...node }
  const after = applyUpdate(context, node, changes)
  const droppedFields = DROPPED_FIELDS.filter((field) => node[field] !== previous[field])
  const before = new Map([[id, pickKeys(previous, [...keysOf(after), ...droppedFields])]])
  // Merged edits redo only the last one, but the first one may have let the text wrap or grow.
  const isTextResize = node.type === 'TEXT' && 'height' in after
  const redone = isTextResize ? { textAutoResize: node.textAutoResize, ...after } : after
  return changesEntry(context, label, before, new Map([[id, redone]]))
}

/**
 * Sets the selection's opacity. Consecutive calls with one key and selection, as from a slider, undo
 * as one.
 */
export function setOpacity(
  context: EditorCommandContext,
  value: number,
  coalesceKey?: string,
): void {
  if (!Number.isFinite(value)) return
  const label = 'Set opacity'
  const opacity = clamp(value, 0, 1)
  const selected = existingNodes(context.graph, context.state.selectedIds)
  const changed = selected.filter((node) => node.opacity !== opacity)
  if (changed.length === 0) return
  // Merged entries keep only the first inverse, so it must cover the nodes that change later.
  const recorded = coalesceKey ? selected : changed
  const updateSelection = () => {
    for (const { id } of recorded) updateNodeWithUndo(context, id, { opacity }, label)
  }
  const selectionKey = coalesceKey && [coalesceKey, ...selected.map(({ id }) => id)].join()
  context.undo.runBatch(label, updateSelection, selectionKey)
}
