/*
 * Derives from the island's state which separation actions are offered, how the button is labelled
 * and whether a new separation would discard edits. The status of the last separation decides
 * whether it can be retried, unless `refusedRetryId` records that the service turned that retry
 * down.
 */
import type { LayerNode } from '../../contract/layer-document'
import { isBusy, isSeparated, isSeparating } from '../island/gates'
import type { Island } from '../island/island'
import { visibilityOf } from '../island/structure/visibility'

const RETRYABLE_STATUSES: readonly string[] = ['partial_failed', 'failed', 'canceled']

export function canRequestSeparation(island: Island): boolean {
  return !isBusy(island)
}

export function canRetrySeparation(island: Island): boolean {
  const separation = island.store.getState().currentDocument.active_separation
  return (
    separation !== null &&
    RETRYABLE_STATUSES.includes(separation.status) &&
    !isRetryRejected(island)
  )
}

export function canCancelSeparation(island: Island): boolean {
  const separation = island.store.getState().currentDocument.active_separation
  // The run id is required because `cancelSeparation` cancels by it and does nothing without one.
  return isSeparating(island) && Boolean(separation?.run_id)
}

export function separationButtonLabel(island: Island): string {
  // Checked first: a 'partial_failed' separation may have a result, yet still offers the retry.
  if (canRetrySeparation(island)) return '重试图层分离'
  return isRetryRejected(island) || isSeparated(island) ? '重新分离' : 'AI 图层分离'
}

export function showsWaitingCard(island: Island): boolean {
  // Outlasts the separation itself, until its result has been revealed.
  return isSeparating(island) || island.store.getState().revealPhase !== 'idle'
}

/** Whether a new separation would discard changes of the recognized texts or the background. */
export function hasEditedResult(island: Island): boolean {
  const { adapter, isResultEdited } = island.store.getState()
  if (!isSeparated(island)) return false
  // A deleted text keeps its record.
  const isRemoved = ({ id, recognition }: LayerNode) =>
    recognition && !(adapter.graph.getNode(id) && visibilityOf(island, id))
  // A recognized text counts as removed if its node is gone or hidden.
  return isResultEdited || [...adapter.metadataByNodeId.values()].some(isRemoved)
}

function isRetryRejected(island: Island): boolean {
  const { currentDocument, refusedRetryId } = island.store.getState()
  // Compares ids, so a refusal lapses once another separation takes the place of the refused one.
  return currentDocument.active_separation?.id === refusedRetryId
}
