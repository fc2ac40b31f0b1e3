/*
 * Connects a project's queries to the store. The runtime goes through `applyRuntime`, while
 * assets, local jobs and local images are written only when they differ. Both subscribe functions
 * pass on the current result before they return, so the store can change during the call. The
 * returned function must be called to end the polling and remove the listeners.
 */
import type { LocalGeneration } from '../../../../contract/local-images'
import { desktopClient } from '../../../api/client/desktop-client'
import { localJobsKey, runtimeKey } from '../../../api/queries/query-keys'
import { parseServerTime } from '../../../api/records/parse-server-time'
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'
import { fetchWorkflowRuntime } from '../../../api/workspace-api'
import { areLocalJobsRunning } from '../selectors/local-images'
import type { Workspace } from '../state/workspace'
import { localImagesQuery, projectAssetsQuery } from '../updates/project-queries'
import { mayBeSending, settleLocalRevision } from '../updates/restore-input'
import { applyRuntime } from './apply-runtime'
import { observeQuery, setIfChanged } from './observe-query'
import { runtimePollInterval } from './polling'

const LOCAL_JOBS_POLL_MS = 1_000
const ACTIVE_IMAGES_POLL_MS = 500
const IMAGES_POLL_MS = 2_000
const CLOCK_TOLERANCE_MS = 1_000

// Keep polling offline and in the background: generation can run for hours in a hidden window.
const BACKGROUND_POLLING = { networkMode: 'always', refetchIntervalInBackground: true } as const

/** The page's globals, passed in so that tests can control visibility. */
export interface PageVisibility {
  readonly document: EventTarget & { readonly hidden: boolean }
  readonly window: EventTarget
}

/** Polls the project's workflow runtime. Returns the unsubscribe function. */
export function subscribeToRuntime(
  workspace: Workspace,
  { document, window }: PageVisibility,
  projectId: string,
): () => void {
  const { queryClient } = workspace
  const queryKey = runtimeKey(projectId)
  const options = {
    ...BACKGROUND_POLLING,
    queryKey,
    async queryFn() {
      // A function and not a value, because the cache can change while the request is under way.
      const getCached = () => queryClient.getQueryData<WorkflowRuntime>(queryKey)
      const runtime = await fetchWorkflowRuntime(projectId, getCached)
      // If the fetch hands back the cached object itself, its `server_time` belongs to an earlier
      // response. Comparing that with the present clock would give an offset that is wrong by the
      // data's age.
      if (runtime !== getCached()) applyServerTime(workspace, runtime.server_time)
      return runtime
    },
    refetchOnMount: 'always' as const,
    // Visibility and input that may still be on its way are read at each evaluation, not fixed
    // when subscribing.
    refetchInterval: ({ state }: { state: { data?: WorkflowRuntime; status: string } }) =>
      runtimePollInterval(state, !document.hidden, mayBeSending(workspace)),
  }
  const { observer, unsubscribe } = observeQuery(workspace, options, (result) =>
    applyRuntime(workspace, result),
  )
  function refetchIfVisible() {
    // Re-evaluates `refetchInterval`.
    observer.setOptions(options)
    // By default, `refetch` replaces a request in flight once the query has data, so a hanging one
    // does not hold up the new one. A page that has just been hidden only changes its interval.
    if (!document.hidden) void observer.refetch()
  }
  document.addEventListener('visibilitychange', refetchIfVisible)
  window.addEventListener('pageshow', refetchIfVisible)
  // After a sleep or a change of network, the pending request may wait for a dead connection.
  window.addEventListener('online', refetchIfVisible)
  return () => {
    document.removeEventListener('visibilitychange', refetchIfVisible)
    window.removeEventListener('pageshow', refetchIfVisible)
    window.removeEventListener('online', refetchIfVisible)
    unsubscribe()
  }
}

/** Ignores small differences, which the connection causes. */
function applyServerTime({ store }: Workspace, serverTime: string): void {
  const time = parseServerTime(serverTime)
  const clockOffset = time - Date.now()
  // A time of 0 or NaN is falsy and leaves the offset alone. With a stored offset of 5000, a new
  // one of 5400 is ignored and 6500 is stored.
  if (time && Math.abs(clockOffset - store.getState().clockOffset) > CLOCK_TOLERANCE_MS) {
    store.setState({ clockOffset })
  }
}

/** Observes the project's assets, local jobs and local images. Returns the unsubscribe function. */
export function subscribeToProjectFiles(workspace: Workspace, projectId: string): () => void {
  // Unlike the two queries below, this one is given no polling interval here.
  const assets = observeQuery(
    workspace,
    projectAssetsQuery(projectId),
    ({ data }) => data && setIfChanged(workspace, { projectAssets: data }),
  )
  const jobs = observeQuery(
    workspace,
    {
      ...BACKGROUND_POLLING,
      queryKey: localJobsKey(projectId),
      queryFn: () => desktopClient.images.listJobs(projectId),
      refetchInterval: LOCAL_JOBS_POLL_MS,
    },
    ({ data }) => {
      if (!data) return
      // The jobs are stored first, so that reads of the store while the revision is settled see
      // the same list.
      setIfChanged(workspace, { localJobs: data.jobs })
      settleLocalRevision(workspace, data.jobs)
    },
  )
  const images = observeQuery(
    workspace,
    {
      ...BACKGROUND_POLLING,
      ...localImagesQuery(projectId),
      // Sorting creates a new array, and `setIfChanged` compares by reference. React Query's
      // structural sharing, on by default, keeps the previous array when nothing differs, which
      // spares the store an update on every poll.
      select: ({ items }) => sortLocalGenerationsByTime(items),
      refetchInterval: () =>
        areLocalJobsRunning(workspace.store.getState()) ? ACTIVE_IMAGES_POLL_MS : IMAGES_POLL_MS,
    },
    ({ data }) => data && setIfChanged(workspace, { localImages: data }),
  )
  return () => {
    assets.unsubscribe()
    jobs.unsubscribe()
    images.unsubscribe()
  }
}

/** Returns a copy sorted oldest first; the sort is stable. */
function sortLocalGenerationsByTime(generations: readonly LocalGeneration[]): LocalGeneration[] {
  // Sorting in place would alter the array held in the query cache.
  return generations.toSorted((a, b) => parseServerTime(a.createdAt) - parseServerTime(b.createdAt))
}
