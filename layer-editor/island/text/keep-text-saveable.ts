import type { NodeId } from '../../../engine/document/records/node-id'
import type { NodeChanges, SceneNode } from '../../../engine/document/records/scene-node'
import type { Island } from '../island'
import { withoutTracking } from '../tracking'

/**
 * The document has one layout for text that was not recognized: it wraps at its width and is not
 * clipped. Switches a text to that layout as soon as its own would look different after a reload.
 */
export function keepTextSaveable(island: Island, id: NodeId, changes: NodeChanges): void {
  const { graph } = island.editor
  const node = graph.getNode(id)
  if (
    node?.type !== 'TEXT' ||
    island.store.getState().adapter.metadataByNodeId.get(id)?.recognition
  )
    return
  const isClipped = changes.textAutoResize === 'NONE'
  if (isClipped || ('width' in changes && hasLeftAutoWidth(island, node))) {
    // A box drawn without any width has nothing to wrap at.
    const textAutoResize = node.width > 0 ? 'HEIGHT' : 'WIDTH_AND_HEIGHT'
    withoutTracking(island, () => graph.updateNode(id, { textAutoResize, leadingTrim: 'NONE' }))
  }
}

function hasLeftAutoWidth({ editor }: Island, node: SceneNode): boolean {
  if (node.textAutoResize !== 'WIDTH_AND_HEIGHT') return false
  const size = editor.renderer?.measureTextNode(node)
  return Boolean(size && size.width !== node.width)
}
