import {
  QueryObserver,
  type QueryObserverOptions,
  type QueryObserverResult,
} from '@tanstack/react-query'
import type { Workspace } from './workspace'
import type { WorkspaceState } from './workspace-state'

/** Shows what the shared cache holds, now and after every change, until the stop. */
export function followQuery<Answer, Data = Answer>(
  { queryClient }: Workspace,
  options: QueryObserverOptions<Answer, Error, Data>,
  show: (result: QueryObserverResult<Data>) => void,
): { observer: QueryObserver<Answer, Error, Data>; stop: () => void } {
  const observer = new QueryObserver(queryClient, options)
  show(observer.getCurrentResult())
  return { observer, stop: observer.subscribe(show) }
}

/** Polls mostly bring what is shown already; then nobody needs to look. */
export function showChanged({ store }: Workspace, change: Partial<WorkspaceState>): void {
  const state = store.getState()
  const keys = Object.keys(change) as (keyof WorkspaceState)[]
  if (keys.some((key) => change[key] !== state[key])) store.setState(change)
}
