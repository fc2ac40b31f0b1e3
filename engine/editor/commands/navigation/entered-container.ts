import { closestNode } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { EditorCommandContext } from '../../command-context'
import { select } from './selection'

function setEnteredContainer(context: EditorCommandContext, id: NodeId | null): void {
  context.state.enteredContainerId = id
  context.requestRepaint()
}

/** A protected node is never entered. */
export function enterContainer(context: EditorCommandContext, id: NodeId): void {
  if (!context.state.protectedNodeIds.has(id)) setEnteredContainer(context, id)
}

/** Goes up one level and selects the container that was left. */
export function exitContainer(context: EditorCommandContext): void {
  const { graph, state } = context
  const leftId = state.enteredContainerId
  if (leftId === null) return
  const parent = closestNode(
    graph,
    leftId,
    ({ id }) => id !== leftId && !state.protectedNodeIds.has(id),
  )
  setEnteredContainer(context, parent && parent.id !== state.currentPageId ? parent.id : null)
  select(context, [leftId])
}

/** Leaves an entered container that no longer exists. */
export function validateEnteredContainer(context: EditorCommandContext): void {
  const id = context.state.enteredContainerId
  if (id !== null && !context.graph.getNode(id)) setEnteredContainer(context, null)
}
