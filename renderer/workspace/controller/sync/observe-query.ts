import {
  QueryObserver,
  type QueryObserverOptions,
  type QueryObserverResult,
} from '@tanstack/react-query'
import type { Workspace } from '../state/workspace'
import type { WorkspaceState } from '../state/workspace-state'

/** Calls the listener with the query's current result and after every change. */
export function observeQuery<Result, Data = Result>(
  { queryClient }: Workspace,
  options: QueryObserverOptions<Result, Error, Data>,
  listener: (result: QueryObserverResult<Data>) => void,
): { observer: QueryObserver<Result, Error, Data>; unsubscribe: () => void } {
  const observer = new QueryObserver(queryClient, options)
  listener(observer.getCurrentResult())
  return { observer, unsubscribe: observer.subscribe(listener) }
}

/** Updates the store only if a value differs, since most polls return the same data. */
export function setIfChanged({ store }: Workspace, change: Partial<WorkspaceState>): void {
  const state = store.getState()
  const keys = Object.keys(change) as (keyof WorkspaceState)[]
  if (keys.some((key) => change[key] !== state[key])) store.setState(change)
}
