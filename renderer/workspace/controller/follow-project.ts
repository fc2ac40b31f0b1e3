/*
 * Keeps the store up to date with one project by polling the service for its workflow and the
 * desktop client for its local jobs and images. Each follower shows what the cache holds at once,
 * then every later change, and returns a function that ends it. That function must be called
 * before another project is followed, or the old project's answers would keep reaching the store.
 */
import { desktopClient } from '../../api/client/desktop-client'
import { localJobsKey, runtimeKey } from '../../api/queries/query-keys'
import type { WorkflowRuntime } from '../../api/records/workflow-runtime'
import { fetchWorkflowRuntime } from '../../api/workspace-api'
import { sortLocalGenerationsByTime } from '../delivery/sort-local-generations-by-time'
import { followQuery, showChanged } from './follow-query'
import { runtimePollInterval } from './polling'
import { localImagesQuery, projectAssetsQuery } from './project-queries'
import { areLocalJobsRunning } from './select-local-images'
import { showRuntime } from './session'
import type { Workspace } from './workspace'

const LOCAL_JOBS_POLL_MS = 1_000
/**
 * Used while local jobs run, when new pictures can appear at any moment; the slower interval
 * applies otherwise.
 */
const GROWING_IMAGES_POLL_MS = 500
const IMAGES_POLL_MS = 2_000

// The page may be hidden for hours while its pictures are made.
const ALWAYS = { networkMode: 'always', refetchIntervalInBackground: true } as const

/** The page that the workspace stands in, as far as its polls depend on it. */
export interface PageVisibility {
  /**
   * Just the parts that are used, so a plain `EventTarget` with a `hidden` flag can take the
   * page's place.
   */
  readonly document: EventTarget & { readonly hidden: boolean }
  readonly window: EventTarget
}

/** Keeps the workflow in step with the service. Gives the way to stop. */
export function followRuntime(
  workspace: Workspace,
  { document, window }: PageVisibility,
  projectId: string,
): () => void {
  const { queryClient } = workspace
  const queryKey = runtimeKey(projectId)
  const options = {
    ...ALWAYS,
    queryKey,
    // Hands over a function rather than a value, so the held runtime is read from the cache when
    // it is needed and not when following began.
    queryFn: () =>
      fetchWorkflowRuntime(projectId, () => queryClient.getQueryData<WorkflowRuntime>(queryKey)),
    refetchOnMount: 'always' as const,
    refetchInterval: ({ state }: { state: { data?: WorkflowRuntime; status: string } }) =>
      runtimePollInterval(state, !document.hidden),
  }
  const { observer, stop } = followQuery(workspace, options, (result) =>
    showRuntime(workspace, result),
  )
  // Used for both events. Becoming visible also fetches immediately instead of waiting out the
  // longer interval; becoming hidden only adjusts the polling.
  function onVisibility() {
    // Decides the interval anew.
    observer.setOptions(options)
    if (!document.hidden) void observer.refetch()
  }
  document.addEventListener('visibilitychange', onVisibility)
  // A page restored from the browser's back/forward cache announces itself with `pageshow`.
  window.addEventListener('pageshow', onVisibility)
  // Removes the same function that was added, as the listeners would otherwise survive and refetch
  // for a project no longer followed.
  return () => {
    document.removeEventListener('visibilitychange', onVisibility)
    window.removeEventListener('pageshow', onVisibility)
    stop()
  }
}

/** The project's files, and what the user's own models make of it. */
export function followProjectFiles(workspace: Workspace, projectId: string): () => void {
  const assets = followQuery(
    workspace,
    projectAssetsQuery(projectId),
    ({ data }) => data && showChanged(workspace, { projectAssets: data }),
  )
  // The jobs must reach the store, because the image poll below reads them there to choose its
  // pace.
  const jobs = followQuery(
    workspace,
    {
      ...ALWAYS,
      queryKey: localJobsKey(projectId),
      queryFn: () => desktopClient.images.listJobs(projectId),
      refetchInterval: LOCAL_JOBS_POLL_MS,
    },
    ({ data }) => data && showChanged(workspace, { localJobs: data.jobs }),
  )
  const images = followQuery(
    workspace,
    {
      ...ALWAYS,
      ...localImagesQuery(projectId),
      select: ({ items }) => sortLocalGenerationsByTime(items),
      // A function, so the pace is decided anew as results arrive: 500 ms while a job runs, 2000
      // ms once none does.
      refetchInterval: () =>
        areLocalJobsRunning(workspace.store.getState()) ? GROWING_IMAGES_POLL_MS : IMAGES_POLL_MS,
    },
    ({ data }) => data && showChanged(workspace, { localImages: data }),
  )
  return () => {
    assets.stop()
    jobs.stop()
    images.stop()
  }
}
