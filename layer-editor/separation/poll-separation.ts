import type { LayerDocument } from '../../contract/layer-document'
import { separationBusy } from '../document/document-status'
import type { Island } from '../island/island'
import { describeError, notifyFailure, showNotice } from '../island/notice'
import { refreshDocument, resultMustWait } from '../island/sync/refresh-document'

export const POLL_INTERVAL_MS = 1200
export const FAILED_POLL_INTERVAL_MS = 2500

/**
 * Refreshes the document after `delay`, and again until its separation has ended. Replaces any
 * scheduled poll. `failureText` is the notice of the last poll, which a successful one clears.
 */
export function pollSeparation(island: Island, delay = POLL_INTERVAL_MS, failureText = ''): void {
  const { separationPoll } = island
  clearTimeout(separationPoll.timer)
  if (!island.disposed)
    separationPoll.timer = setTimeout(() => void poll(island, failureText), delay)
}

/**
 * Polls because a request may have started a separation. `before` is the document as it was then:
 * its failure is not reported again if that request never arrived.
 */
export function pollUnknownSeparation(island: Island, before: LayerDocument): void {
  island.separationPoll.lastFailureKey = attemptKey(before)
  pollSeparation(island, FAILED_POLL_INTERVAL_MS)
}

async function poll(island: Island, failureText: string): Promise<void> {
  const { separationPoll, store } = island
  // Overlapping refreshes would both rebuild the same result.
  const mustWait = separationPoll.inFlight || resultMustWait(island)
  if (mustWait) return pollSeparation(island, POLL_INTERVAL_MS, failureText)
  separationPoll.inFlight = true
  try {
    const document = await refreshDocument(island, true)
    if (island.disposed) return
    if (resultMustWait(island)) return pollSeparation(island, POLL_INTERVAL_MS, failureText)
    if (store.getState().noticeText === failureText) showNotice(island, '')
    if (separationBusy(document)) pollSeparation(island)
    else notifySeparationFailure(island, document)
  } catch (error) {
    if (island.disposed) return
    const text = describeError(error)
    showNotice(island, text)
    pollSeparation(island, FAILED_POLL_INTERVAL_MS, text)
  } finally {
    separationPoll.inFlight = false
  }
}

/** Notifies once for each failed attempt. */
function notifySeparationFailure(island: Island, document: LayerDocument): void {
  const status = document.active_separation?.status
  if (status !== 'failed' && status !== 'partial_failed') return
  const key = attemptKey(document)
  if (key === island.separationPoll.lastFailureKey) return
  island.separationPoll.lastFailureKey = key
  notifyFailure(island, 'separation', '分离图层失败，积分已退回')
}

function attemptKey({ active_separation }: LayerDocument): string | undefined {
  return active_separation
    ? `${active_separation.id}:${active_separation.attempt_count}`
    : undefined
}
