/*
 * Answers which texts are flagged with `needs_review`, from the adapter's metadata for the list
 * and from the saved body for the boxes. The queries over several layers also look up each id in
 * the live graph, so a record whose node was deleted does not count.
 */
import type { NodeId } from '../../../engine/document/records/node-id'
import { isSeparating } from '../gates'
import type { Island } from '../island'

/** Whether text recognition has flagged this text for proofreading. */
export function needsReview(island: Island, id: NodeId): boolean {
  return island.store.getState().adapter.metadataByNodeId.get(id)?.needs_review === true
}

export function hasReviewLayers(island: Island): boolean {
  const { metadataByNodeId } = island.store.getState().adapter
  return [...metadataByNodeId.values()].some(
    ({ id, needs_review }) => needs_review && island.editor.graph.getNode(id)?.type === 'TEXT',
  )
}

/** The layers that get a position box on the reconstructed canvas. */
export function reviewBoxIds(island: Island): NodeId[] {
  const { reviewBoxesVisible, viewMode, zoomPreviewing, savedBody } = island.store.getState()
  if (!reviewBoxesVisible || viewMode !== 'reconstructed' || zoomPreviewing || isSeparating(island))
    return []
  // A node that is hidden itself gets no box.
  return savedBody.nodes
    .filter(({ id, needs_review }) => needs_review && island.editor.graph.getNode(id)?.visible)
    .map(({ id }) => id)
}
