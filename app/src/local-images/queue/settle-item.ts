import type { LocalGeneration } from '../../../../contract/local-images'
import { DefiniteFailure } from '../../image-models/definite-failure'
import { userErrorMessage } from '../../user-error-message'
import type { LocalImageJobItem } from './queue-records'

/**
 * Settles an item after a restart. Nothing resumes automatically: queued items are paused, and a
 * running item may have been billed, so it never runs again.
 */
export function settleAfterRestart(item: LocalImageJobItem, found: LocalGeneration[]): void {
  if (found.length > 0) {
    item.results = found
    item.status = recoveredComplete(found) ? 'succeeded' : 'outcome_unknown'
  } else if (item.status === 'running') {
    item.status = 'outcome_unknown'
  } else if (item.status === 'queued') {
    item.status = 'paused'
  }
}

export function settleSuccess(item: LocalImageJobItem, results: LocalGeneration[]): void {
  item.results = results
  item.status = 'succeeded'
}

/** Only a definite failure with no saved images is retryable. */
export function settleFailure(
  item: LocalImageJobItem,
  error: unknown,
  found: LocalGeneration[],
): void {
  item.results = found
  item.error = userErrorMessage(error)
  if (recoveredComplete(found)) item.status = 'succeeded'
  else if (found.length === 0 && error instanceof DefiniteFailure) item.status = 'failed'
  else item.status = 'outcome_unknown'
}

function recoveredComplete(found: LocalGeneration[]): boolean {
  const [first] = found
  return first !== undefined && found.length >= (first.taskExpectedResultCount || 1)
}

/** Whether the item can never run again, so that its inputs can be deleted. */
export function isFinal({ status }: LocalImageJobItem): boolean {
  return status === 'succeeded' || status === 'outcome_unknown'
}
