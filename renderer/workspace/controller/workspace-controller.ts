import type { QueryClient } from '@tanstack/react-query'
import { createStore, type StoreApi } from 'zustand/vanilla'
import { clearRecoveryState } from '../composer/stored-recovery'
import { bindOperations } from './bind-operations'
import { followProjectFiles, followRuntime, type PageVisibility } from './follow-project'
import { followLocalSubmissions, followSharedQueries } from './follow-shared-queries'
import { initialState } from './initial-state'
import { reportFinishedGeneration } from './local-jobs'
import { visitAddress } from './session'
import { handOverForUpdate } from './update-hand-over'
import { NEW_BRIEF, type Workspace } from './workspace'
import type { WorkspaceOperations } from './workspace-operations'
import type { WorkspaceState } from './workspace-state'

export interface WorkspaceController {
  readonly store: StoreApi<WorkspaceState>
  readonly operations: WorkspaceOperations
  /** Follows service and host until `stop`; it may start again. */
  start(): void
  stop(): void
  /** The page's address, path and query, has changed. */
  visit(path: string): void
}

interface WorkspaceControllerOptions {
  readonly queryClient: QueryClient
  /** Path and query. */
  readonly path: string
  readonly navigate: (path: string) => void
  readonly page: PageVisibility
}

/** Everything that the workspace does, without a screen. */
export function createWorkspaceController(
  options: WorkspaceControllerOptions,
): WorkspaceController {
  const { queryClient, page } = options
  let { path } = options
  let stops: (() => void)[] = []

  const store = createStore<WorkspaceState>(() => initialState(path))
  const workspace: Workspace = {
    store,
    queryClient,
    navigate(target) {
      if (stops.length > 0) options.navigate(target)
    },
  }

  function onPrepareUpdate(event: Event) {
    handOverForUpdate(store.getState(), path, event)
  }

  return {
    store,
    operations: bindOperations(workspace),
    start() {
      // Only now, since a page may be created twice before one of them starts.
      if (store.getState().restored) clearRecoveryState()
      page.document.addEventListener('orvanta:update-prepare', onPrepareUpdate)
      stops = [
        () => page.document.removeEventListener('orvanta:update-prepare', onPrepareUpdate),
        followShownProject(workspace, page),
        followLocalSubmissions(workspace),
        followSharedQueries(workspace),
      ]
    },
    stop() {
      for (const stop of stops) stop()
      stops = []
    },
    visit(newPath) {
      path = newPath
      visitAddress(workspace, path)
    },
  }
}

function followShownProject(workspace: Workspace, page: PageVisibility): () => void {
  const { store } = workspace
  let stops: (() => void)[] = []
  function stop() {
    for (const stopOne of stops) stopOne()
    stops = []
  }
  function follow(projectId: string) {
    stop()
    if (projectId === NEW_BRIEF) return
    stops = [followRuntime(workspace, page, projectId), followProjectFiles(workspace, projectId)]
  }
  follow(store.getState().projectId)
  const unsubscribe = store.subscribe((state, before) => {
    if (state.projectId !== before.projectId) follow(state.projectId)
    const changed =
      state.runtime.project !== before.runtime.project ||
      state.localJobs !== before.localJobs ||
      state.localImages !== before.localImages
    if (changed) void reportFinishedGeneration(workspace)
  })
  return () => {
    unsubscribe()
    stop()
  }
}
