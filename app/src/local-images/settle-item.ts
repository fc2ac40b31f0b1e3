import type { LocalGeneration } from '../../../contract/local-images'
import { DefiniteFailure } from '../image-models/definite-failure'
import type { LocalImageJobItem } from './queue-records'

/**
 * Settles what an interrupted run left behind. Nothing starts by itself afterwards: waiting items
 * want a resume, and an item that was running may have been paid for, so it never runs again.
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

/** Only a certain failure may be tried again; the images saved before it decide first. */
export function settleFailure(
  item: LocalImageJobItem,
  error: unknown,
  found: LocalGeneration[],
): void {
  item.results = found
  item.error = errorText(error)
  if (recoveredComplete(found)) item.status = 'succeeded'
  else if (found.length === 0 && error instanceof DefiniteFailure) item.status = 'failed'
  else item.status = 'outcome_unknown'
}

export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

function recoveredComplete(found: LocalGeneration[]): boolean {
  const [first] = found
  return first !== undefined && found.length >= (first.taskExpectedResultCount || 1)
}

/** Such an item never runs again, so nobody needs what it was made from. */
export function isFinal({ status }: LocalImageJobItem): boolean {
  return status === 'succeeded' || status === 'outcome_unknown'
}
