import { mainComponentOf } from '../../../document/graph/instance-links'
import { pageOf } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { EditorCommandContext } from '../../command-context'
import { getSelectedNode, select } from '../navigation/selection'
import { switchPage } from '../navigation/switch-page'

/** Shows a component or component set in the middle of the view, on its page, and selects it. */
export async function focusComponent(context: EditorCommandContext, id: NodeId): Promise<void> {
  const { state } = context
  const type = context.graph.getNode(id)?.type
  if (type !== 'COMPONENT' && type !== 'COMPONENT_SET') return
  const pageId = pageOf(context.graph, id)
  if (pageId && pageId !== state.currentPageId) await switchPage(context, pageId)
  // While the page loaded, the user may have left it or deleted the node.
  if (pageOf(context.graph, id) !== state.currentPageId) return

  const { x, y, width, height } = context.graph.getAbsoluteBounds(id)
  const viewport = context.getViewportSize()
  select(context, [id])
  state.panX = viewport.width / 2 - (x + width / 2) * state.zoom
  state.panY = viewport.height / 2 - (y + height / 2) * state.zoom
  context.requestRender()
}

/** Focuses the main component of the selected instance. */
export async function goToMainComponent(context: EditorCommandContext): Promise<void> {
  const selected = getSelectedNode(context)
  const component = selected && mainComponentOf(context.graph, selected)
  if (component) await focusComponent(context, component.id)
}
