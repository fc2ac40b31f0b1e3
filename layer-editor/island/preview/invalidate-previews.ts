import type { NodeId } from '../../../engine/document/records/node-id'
import type { Island } from '../island'
import { type Surface, surfaceOf } from '../state'
import { surfaceGroups } from '../structure/view-content'

/** Increments the revision of the previews that show the node; without `nodeId`, of both. */
export function invalidatePreviews(island: Island, nodeId?: NodeId): void {
  island.store.setState({ previewRevisions: nextPreviewRevisions(island, nodeId) })
}

export function nextPreviewRevisions(island: Island, nodeId?: NodeId): Record<Surface, number> {
  const { previewRevisions, viewMode } = island.store.getState()
  const onlySurface = nodeId === undefined ? undefined : surfaceShowing(island, nodeId)
  const next = (surface: Surface) => {
    const isAffected = !onlySurface || surface === onlySurface || surface === surfaceOf(viewMode)
    return previewRevisions[surface] + Number(isAffected)
  }
  return { source: next('source'), reconstructed: next('reconstructed') }
}

/** Undefined when both surfaces show the node, or when that is not known. */
function surfaceShowing(island: Island, nodeId: NodeId): Surface | undefined {
  const groups = surfaceGroups(island)
  const { metadataByNodeId } = island.store.getState().adapter
  let id: NodeId | null | undefined = nodeId
  while (id && !groups.has(id)) {
    // A deleted node has only its record left, whose parent may be outdated.
    id =
      island.editor.graph.getNode(id)?.parentId ??
      (id === nodeId ? metadataByNodeId.get(id)?.parent_id : null)
  }
  return id ? groups.get(id) : undefined
}
