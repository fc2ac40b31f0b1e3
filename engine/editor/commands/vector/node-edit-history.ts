import { valuesEqual } from '../../../document/records/plain-data'
import { clearNodeEditSelection } from '../../../document/records/state/vector-editing'
import { copyVectorNetwork, type VectorNetwork } from '../../../document/records/vector-network'
import type { EditorCommandContext } from '../../command-context'
import { redoAction, undoAction } from '../history/undo-redo'

export function isSameNetwork(a: VectorNetwork, b: VectorNetwork): boolean {
  return valuesEqual([a.vertices, a.segments, a.regions], [b.vertices, b.segments, b.regions])
}

/** Keeps the network as it is now, for undo to return to. */
export function nodeEditPushHistory(context: EditorCommandContext): void {
  const edit = context.state.nodeEditState
  if (!edit) return
  context.nodeEditHistory?.undoStack.push(copyVectorNetwork(edit))
  context.requestRepaint()
}

/** While a vector is edited, undoes a step of that edit and leaves the document's history alone. */
export function undoNodeEditOrAction(context: EditorCommandContext): void {
  if (context.state.nodeEditState) stepHistory(context, 'undoStack', 'redoStack')
  else undoAction(context)
}

export function redoNodeEditOrAction(context: EditorCommandContext): void {
  if (context.state.nodeEditState) stepHistory(context, 'redoStack', 'undoStack')
  else redoAction(context)
}

type StackName = 'undoStack' | 'redoStack'

function stepHistory(context: EditorCommandContext, from: StackName, to: StackName): void {
  context.emitEditorEvent('history:will-change')
  const { state, nodeEditHistory: history } = context
  const edit = state.nodeEditState
  if (!edit || !history) return
  // Redo is cleared here instead of on each push: a click that only selects a vertex pushes too.
  if (!isSameNetwork(edit, history.restored)) history.redoStack = []

  const index = history[from].findLastIndex((network) => !isSameNetwork(network, edit))
  const network = history[from][index]
  if (!network) return
  history[from].length = index
  history[to].push(copyVectorNetwork(edit))
  history.restored = network
  // The indices may now stand for other vertices.
  if (network.vertices.length !== edit.vertices.length) clearNodeEditSelection(edit)
  Object.assign(edit, copyVectorNetwork(network))
  context.requestRepaint()
}
