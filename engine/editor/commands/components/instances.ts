import type { NodeId } from '../../../document/records/node-id'
import type { EditorCommandContext } from '../../command-context'
import { getSelectedNode, select } from '../navigation/selection'
import { recordDeletedEntries, restoreDeletedEntries } from '../structure/delete'

const GAP_TO_COMPONENT = 40

/** Creates and selects an instance, by default to the right of its component. */
export function createInstanceFromComponent(
  context: EditorCommandContext,
  componentId: NodeId,
  x?: number,
  y?: number,
  pageId: NodeId = context.state.currentPageId,
): NodeId | null {
  const { graph } = context
  if (!graph.getNode(pageId)) return null
  const bounds = graph.getAbsoluteBounds(componentId)
  const instance = graph.createInstance(componentId, pageId, {
    x: x ?? bounds.x + bounds.width + GAP_TO_COMPONENT,
    y: y ?? bounds.y,
  })
  if (!instance) return null
  const { id } = instance
  const selection = [...context.state.selectedIds]
  // Redo must bring the content back under the same ids: later entries refer to them.
  const entries = recordDeletedEntries(graph, [instance])
  select(context, [id])
  context.undo.push({
    label: 'Create instance',
    forward() {
      restoreDeletedEntries(context, entries)
      select(context, [id])
    },
    inverse() {
      context.graph.deleteNode(id)
      select(context, selection)
    },
  })
  return id
}

/** Turns the selected instance into a frame. */
export function detachInstance(context: EditorCommandContext): void {
  const instance = getSelectedNode(context)
  if (instance?.type !== 'INSTANCE') return
  const { id, componentId } = instance
  // Copied here and on undo, because the graph changes an instance's overrides in place.
  const overrides = { ...instance.overrides }
  context.undo.execute({
    label: 'Detach instance',
    forward() {
      context.graph.detachInstance(id)
      // The graph detaches without an event, but the layer tree shows the type.
      context.graph.updateNode(id, { type: 'FRAME' })
    },
    inverse: () =>
      context.graph.updateNode(id, {
        type: 'INSTANCE',
        componentId,
        overrides: { ...overrides },
      }),
  })
}
