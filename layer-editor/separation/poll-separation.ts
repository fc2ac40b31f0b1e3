import type { LayerDocument } from '../../contract/layer-document'
import { separationBusy } from '../document/document-status'
import type { Island } from '../island/island'
import { describeError, notifyFailure, showNotice } from '../island/notice'
import { refreshDocument } from '../island/sync/refresh-document'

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

async function poll(island: Island, failureText: string): Promise<void> {
  const { separationPoll, store } = island
  // Overlapping refreshes would both rebuild the same result.
  if (separationPoll.inFlight) return pollSeparation(island, POLL_INTERVAL_MS, failureText)
  separationPoll.inFlight = true
  try {
    const document = await refreshDocument(island, true)
    if (island.disposed) return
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
function notifySeparationFailure(island: Island, { active_separation }: LayerDocument): void {
  const status = active_separation?.status
  if (!active_separation || (status !== 'failed' && status !== 'partial_failed')) return
  const key = `${active_separation.id}:${active_separation.attempt_count}`
  if (key === island.separationPoll.lastFailureKey) return
  island.separationPoll.lastFailureKey = key
  notifyFailure(island, 'separation', '分离图层失败，积分已退回')
}
