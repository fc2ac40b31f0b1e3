/*
 * Cancels the job of the current separation. The answer to the cancel isn't read; a poll soon
 * afterwards fetches the new status. Without a run id nothing happens, and the present notice
 * stays.
 */
import { cancelJob } from '../../renderer/layer-host/layer-documents'
import type { Island } from '../island/island'
import { showError, showNotice } from '../island/notice'
import { pollSeparation } from './poll-separation'

const POLL_AFTER_CANCEL_MS = 100

export async function cancelSeparation(island: Island): Promise<void> {
  const runId = island.store.getState().currentDocument.active_separation?.run_id
  if (!runId) return
  showNotice(island, '')
  try {
    await cancelJob(runId)
    pollSeparation(island, POLL_AFTER_CANCEL_MS)
  } catch (error) {
    showError(island, error)
  }
}
