import type { SceneGraph } from '../../../document/graph/scene-graph'
import { overrideKeyOf } from '../../../document/records/component-fields'
import type { NodeId } from '../../../document/records/node-id'
import { pickKeys, valuesEqual } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { copyStyleRuns } from '../../../document/records/text-style'
import type { TextEditState } from '../../../render/text/editing/text-editor'
import { fittedSize } from '../../../render/text/measure-text'
import type { EditorCommandContext, TextEditSnapshot } from '../../command-context'
import { applyChanges, changesEntry } from '../history/changes-entry'

/** Starts editing a text node on the canvas, after committing any edit in progress. */
export function startTextEditing(context: EditorCommandContext, id: NodeId): void {
  if (context.state.editingTextId !== null) commitTextEdit(context)
  const node = context.graph.getNode(id)
  if (node?.type !== 'TEXT') return
  context.textEditSnapshot = takeSnapshot(node)
  context.state.editingTextId = id
  const textEditor = context.getTextEditor()
  textEditor?.setRenderer(context.getRenderer())
  textEditor?.start(node)
  context.requestRender()
}

/** Ends the text edit and records all of it as one undo entry, if it changed anything. */
export function commitTextEdit(context: EditorCommandContext): void {
  const textEditor = context.getTextEditor()
  const edit = textEditor?.state
  // The node may be gone: undo can run during the edit.
  const node = edit && context.graph.getNode(edit.nodeId)
  const before = context.textEditSnapshot
  const after = node && before && editedFields(node, edit, before)
  textEditor?.stop()
  context.state.editingTextId = null
  context.textEditSnapshot = null
  if (node && before && after) recordEdit(context, node, before, after)
  // Also when nothing changed: this is the only event by which screens learn that the edit ended.
  context.requestRender()
}

function takeSnapshot(node: SceneNode): TextEditSnapshot {
  return {
    ...pickKeys(node, ['text', 'width', 'height', 'figmaDerivedTextGlyphs']),
    styleRuns: copyStyleRuns(node.styleRuns),
  }
}

/** Null when the edit changed nothing. */
function editedFields(
  node: SceneNode,
  edit: TextEditState,
  before: TextEditSnapshot,
): TextEditSnapshot | null {
  const size = edit.paragraph && edit.text !== before.text ? fittedSize(node, edit.paragraph) : {}
  // Imported glyphs show the old text. They are dropped, and only undo brings them back.
  const after = { ...takeSnapshot(node), text: edit.text, ...size, figmaDerivedTextGlyphs: null }
  return valuesEqual(after, { ...before, figmaDerivedTextGlyphs: null }) ? null : after
}

function recordEdit(
  context: EditorCommandContext,
  node: SceneNode,
  before: TextEditSnapshot,
  after: TextEditSnapshot,
): void {
  const undoChanges = new Map<NodeId, NodeChanges>([[node.id, before]])
  const redoChanges = new Map<NodeId, NodeChanges>([[node.id, after]])
  const instances = after.text === before.text ? [] : enclosingInstances(context.graph, node)
  for (const { id, overrides } of instances) {
    undoChanges.set(id, { overrides })
    redoChanges.set(id, {
      overrides: { ...overrides, [overrideKeyOf(node.id, 'text')]: after.text },
    })
  }
  applyChanges(context, redoChanges, [node.id])
  context.undo.push(changesEntry(context, 'Edit text', undoChanges, redoChanges, [node.id]))
}

function enclosingInstances(graph: SceneGraph, node: SceneNode): SceneNode[] {
  const parent = node.parentId ? graph.getNode(node.parentId) : undefined
  if (!parent) return []
  const outer = enclosingInstances(graph, parent)
  return parent.type === 'INSTANCE' ? [parent, ...outer] : outer
}
