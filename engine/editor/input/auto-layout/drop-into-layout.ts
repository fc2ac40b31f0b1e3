import type { NodeId } from '../../../document/records/node-id'
import type { LayoutInsertIndicator } from '../../../document/records/state/overlay-hints'
import type { Editor } from '../../create-editor'

/**
 * Inserts the nodes at the indicator, in the given order, except those with an absolute position.
 * Call it inside an undo batch.
 */
export function dropIntoLayout(
  editor: Editor,
  ids: readonly NodeId[],
  { parentId, index }: LayoutInsertIndicator,
): void {
  const { graph } = editor
  const childIds = () => graph.getNode(parentId)?.childIds ?? []
  // The indicator's index excludes all dropped nodes, but each reorder counts those not yet moved.
  const nextId = childIds().filter((id) => !ids.includes(id))[index]
  for (const id of ids) {
    if (graph.getNode(id)?.layoutPositioning === 'ABSOLUTE') continue
    const others = childIds().filter((other) => other !== id)
    editor.reorderInAutoLayout(id, parentId, nextId ? others.indexOf(nextId) : others.length)
  }
}
