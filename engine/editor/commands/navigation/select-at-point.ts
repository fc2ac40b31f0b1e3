import type { SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { validateEnteredContainer } from './entered-container'
import { clearSelection, select } from './selection'

/** The topmost node under a page point, inside the entered container. Null without a canvas. */
export function hitTestAtPoint(
  context: EditorCommandContext,
  x: number,
  y: number,
  deep = false,
): SceneNode | null {
  if (!context.getRenderer()) return null
  validateEnteredContainer(context)
  const { graph, state } = context
  const scopeId = state.enteredContainerId ?? state.currentPageId
  return deep ? graph.hitTestDeep(x, y, scopeId) : graph.hitTest(x, y, scopeId)
}

/** A multiple selection survives a click on one of its members. */
export function selectAtPoint(context: EditorCommandContext, x: number, y: number): void {
  const hit = hitTestAtPoint(context, x, y)
  if (!hit) clearSelection(context)
  else if (!context.state.selectedIds.has(hit.id)) select(context, [hit.id])
}
