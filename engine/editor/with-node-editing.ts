/*
 * Extends an editor in place with the commands for editing vector paths, some of which take over
 * existing ones such as undo. It then listens to editor events, so that an open edit or resumed
 * pen path ends when its node, page or tool goes away.
 */
import type { NodeId } from '../document/records/node-id'
import {
  nodeEditBendHandle,
  nodeEditSetHandle,
  nodeEditZeroVertexHandles,
} from './commands/vector/edit-handles'
import {
  nodeEditAddVertex,
  nodeEditConnectEndpoints,
  nodeEditRemoveVertex,
  nodeEditSelectVertex,
} from './commands/vector/edit-vertices'
import {
  nodeEditPushHistory,
  redoNodeEditOrAction,
  undoNodeEditOrAction,
} from './commands/vector/node-edit-history'
import { enterNodeEditMode, exitNodeEditMode } from './commands/vector/node-edit-mode'
import { commitNewOrResumedPath, penResumeFromEndpoint } from './commands/vector/resume-pen'
import type { Bound, Editor } from './create-editor'

const nodeEditCommands = {
  enterNodeEditMode,
  exitNodeEditMode,
  nodeEditPushHistory,
  nodeEditSelectVertex,
  nodeEditAddVertex,
  nodeEditRemoveVertex,
  nodeEditSetHandle,
  nodeEditBendHandle,
  nodeEditZeroVertexHandles,
  nodeEditConnectEndpoints,
  penResumeFromEndpoint,

  // These replace the editor's commands of the same names.
  undoAction: undoNodeEditOrAction,
  redoAction: redoNodeEditOrAction,
  penCommit: commitNewOrResumedPath,
}

export type NodeEditingEditor = Editor & Bound<typeof nodeEditCommands>

/**
 * The presence of one command stands for all, since `withNodeEditing` adds them together.
 */
export function offersNodeEditing(editor: Editor): editor is NodeEditingEditor {
  return 'enterNodeEditMode' in editor
}

/** Adds the editing of a vector's vertices and tangents to the editor itself, and returns it. */
export function withNodeEditing(editor: Editor): NodeEditingEditor {
  // A second call changes nothing; otherwise every event would be handled twice.
  if (offersNodeEditing(editor)) return editor
  // Assigning to the same object lets code that already holds the editor get the replaced commands
  // too.
  const extended = Object.assign(editor, editor.bindCommands(nodeEditCommands))
  endEditsOnContextChange(extended)
  return extended
}

/** A page or tool change commits the edit; deleting its node discards it. */
function endEditsOnContextChange(editor: NodeEditingEditor): void {
  const { state, onEditorEvent } = editor

  function abandonEditOf(isGone: (id: NodeId) => boolean): void {
    // Read before the exit below, so that both checks judge the state as it was when the event
    // came.
    const resumedFrom = state.penState?.resumedFrom
    if (state.nodeEditState && isGone(state.nodeEditState.nodeId)) editor.exitNodeEditMode(false)
    if (resumedFrom && isGone(resumedFrom.nodeId)) editor.penCancel()
  }

  onEditorEvent('node:deleted', (deletedId) => abandonEditOf((id) => id === deletedId))
  // Every node counts as gone, even if the new graph has one with the same id.
  onEditorEvent('graph:replaced', () => abandonEditOf(() => true))
  onEditorEvent('tool:changed', (tool) => {
    // Both tools can work on the open path, so switching between them keeps the edit.
    if (tool !== 'SELECT' && tool !== 'PEN') editor.exitNodeEditMode(true)
  })
  onEditorEvent('page:changed', () => {
    editor.exitNodeEditMode(true)
    // A pen path that was not resumed from an existing node is left alone here.
    if (!state.penState?.resumedFrom) return
    editor.penCommit(false)
    editor.clearSelection()
  })
}
