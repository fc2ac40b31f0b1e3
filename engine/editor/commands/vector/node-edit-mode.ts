/*
 * Opens and closes the editing of one vector. Entering puts a copy of its network, in page
 * coordinates, into the editor state, and the node keeps its own network until the exit commits.
 * The copy taken on entry serves as the yardstick for whether anything changed.
 */
import type { NodeId } from '../../../document/records/node-id'
import { copyVectorNetwork } from '../../../document/records/vector-network'
import type { EditorCommandContext } from '../../command-context'
import { isSameNetwork } from './node-edit-history'
import { commitPageNetwork, editablePageNetwork } from './page-network'

/** Starts editing an unlocked vector. An edit of another node is committed first. */
export function enterNodeEditMode(context: EditorCommandContext, nodeId: NodeId): void {
  const { graph, state } = context
  const node = graph.getNode(nodeId)
  const network = node && editablePageNetwork(node, graph)
  // Entering the same node again keeps the running edit with its selection and history.
  if (!network || state.nodeEditState?.nodeId === nodeId) return
  exitNodeEditMode(context, true)
  state.nodeEditState = {
    ...network,
    nodeId,
    selectedVertexIndices: new Set(),
    selectedHandles: new Set(),
    hoveredHandleInfo: null,
  }
  const original = copyVectorNetwork(network)
  context.nodeEditHistory = { original, undoStack: [], redoStack: [], restored: original }
  context.requestRepaint()
}

/** With `commit`, a changed network is written into the node as one undo step. */
export function exitNodeEditMode(context: EditorCommandContext, commit: boolean): void {
  const { state, nodeEditHistory } = context
  const edit = state.nodeEditState
  if (!edit) return
  // Both fields are cleared before the commit, so whatever runs during it finds no edit in
  // progress.
  state.nodeEditState = null
  context.nodeEditHistory = null
  // Only vertices, segments and regions are compared, so a changed selection writes nothing.
  // Without a history the network is committed.
  const isUnchanged = nodeEditHistory && isSameNetwork(edit, nodeEditHistory.original)
  if (commit && !isUnchanged) commitPageNetwork(context, edit.nodeId, edit)
  context.requestRepaint()
}
