import { parentOf } from '../../../document/geometry/node-transform'
import type { NodeId } from '../../../document/records/node-id'
import type { EditorCommandContext } from '../../command-context'
import { select } from './selection'

function setEnteredContainer(context: EditorCommandContext, id: NodeId | null): void {
  context.state.enteredContainerId = id
  context.requestRepaint()
}

export function enterContainer(context: EditorCommandContext, id: NodeId): void {
  setEnteredContainer(context, id)
}

/** Goes up one level and selects the container that was left. */
export function exitContainer(context: EditorCommandContext): void {
  const { graph, state } = context
  const leftId = state.enteredContainerId
  if (leftId === null) return
  const left = graph.getNode(leftId)
  const parent = left && parentOf(left, graph)
  setEnteredContainer(context, parent && parent.id !== state.currentPageId ? parent.id : null)
  select(context, [leftId])
}

/** Leaves an entered container that no longer exists. */
export function validateEnteredContainer(context: EditorCommandContext): void {
  const id = context.state.enteredContainerId
  if (id !== null && !context.graph.getNode(id)) setEnteredContainer(context, null)
}
