import type { NodeId } from '../../../engine/document/records/node-id'
import { pickKeys } from '../../../engine/document/records/plain-data'
import type { NodeChanges } from '../../../engine/document/records/scene-node'
import { findLayerNode } from '../../document/adapter'
import type { Island } from '../island'
import { withoutTracking } from '../tracking'
import { isProtected } from './protected-nodes'
import { backgroundFills } from './view-content'

const PLACEMENT = ['x', 'y', 'width', 'height', 'rotation'] as const

/**
 * Reverts what may not change on a protected node. Returns "structural" if other changes, such as
 * visibility, remain and need saving, "immutable" if nothing needs saving, and false if the node is
 * not protected.
 */
export function enforceProtectedNode(
  island: Island,
  id: NodeId,
): false | 'structural' | 'immutable' {
  if (!isProtected(island, id)) return false
  const { adapter, savedBody, currentDocument, viewMode } = island.store.getState()
  const restore = (fields: NodeChanges) =>
    withoutTracking(island, () => island.editor.graph.updateNode(id, fields))

  if (id === adapter.frameId) {
    const { width, height } = currentDocument.canvas
    restore({ x: 0, y: 0, width, height, rotation: 0, visible: true, clipsContent: true })
    return 'immutable'
  }
  const record = findLayerNode(savedBody, id)
  if (!record) return 'immutable'
  const placement = pickKeys(record, PLACEMENT)
  if (id === adapter.protectedNodeId) {
    restore({
      ...placement,
      opacity: 1,
      visible: true,
      locked: true,
      fills: backgroundFills(island, viewMode),
    })
    return 'immutable'
  }
  restore({ ...placement, name: record.name || id, opacity: record.opacity })
  return 'structural'
}
