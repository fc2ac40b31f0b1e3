import type { QueryClient } from '@tanstack/react-query'
import { createStore, type StoreApi } from 'zustand/vanilla'
import { clearRecoveryState } from '../composer/drafts/stored-recovery'
import { reportFinishedGeneration } from './actions/local-jobs'
import type { WorkspaceOperations } from './bind-operations'
import { bindOperations } from './bind-operations'
import { initialState } from './state/initial-state'
import { NEW_BRIEF, type Workspace } from './state/workspace'
import type { WorkspaceState } from './state/workspace-state'
import { saveStateForUpdate } from './sync/save-state-for-update'
import {
  type PageVisibility,
  subscribeToProjectFiles,
  subscribeToRuntime,
} from './sync/subscribe-to-project'
import {
  subscribeToLocalSubmissions,
  subscribeToSharedQueries,
} from './sync/subscribe-to-shared-queries'
import { openPath } from './updates/open-project'

export interface AgentWorkspaceController {
  readonly store: StoreApi<WorkspaceState>
  readonly operations: WorkspaceOperations
  /** Subscribes to the service and the host until `stop`. A stopped controller can restart. */
  start(): void
  stop(): void
  /** Must be called when the page's path or query changes. */
  visit(path: string): void
}

interface WorkspaceControllerOptions {
  readonly queryClient: QueryClient
  /** The page's path and query. */
  readonly path: string
  readonly navigate: (path: string) => void
  readonly page: PageVisibility
}

/** The workspace's state and behavior, independent of the UI. */
export function createWorkspaceController(
  options: WorkspaceControllerOptions,
): AgentWorkspaceController {
  const { queryClient, page } = options
  let { path } = options
  let unsubscribers: (() => void)[] = []

  const store = createStore<WorkspaceState>(() => initialState(path))
  const workspace: Workspace = {
    store,
    queryClient,
    navigate(target) {
      if (unsubscribers.length > 0) options.navigate(target)
    },
  }

  function onPrepareUpdate(event: Event) {
    saveStateForUpdate(store.getState(), path, event)
  }

  return {
    store,
    operations: bindOperations(workspace),
    start() {
      // Recovery state is cleared here, not on creation: React may run the state initializer twice.
      if (store.getState().restored) clearRecoveryState()
      page.document.addEventListener('orvanta:update-prepare', onPrepareUpdate)
      unsubscribers = [
        () => page.document.removeEventListener('orvanta:update-prepare', onPrepareUpdate),
        subscribeToOpenProject(workspace, page),
        subscribeToLocalSubmissions(workspace),
        subscribeToSharedQueries(workspace),
      ]
    },
    stop() {
      for (const unsubscribe of unsubscribers) unsubscribe()
      unsubscribers = []
    },
    visit(newPath) {
      path = newPath
      openPath(workspace, path)
    },
  }
}

function subscribeToOpenProject(workspace: Workspace, page: PageVisibility): () => void {
  const { store } = workspace
  let unsubscribers: (() => void)[] = []
  function unsubscribeFromProject() {
    for (const unsubscribe of unsubscribers) unsubscribe()
    unsubscribers = []
  }
  function switchTo(projectId: string) {
    unsubscribeFromProject()
    if (projectId === NEW_BRIEF) return
    unsubscribers = [
      subscribeToRuntime(workspace, page, projectId),
      subscribeToProjectFiles(workspace, projectId),
    ]
  }
  switchTo(store.getState().projectId)
  const unsubscribeFromStore = store.subscribe((state, previous) => {
    if (state.projectId !== previous.projectId) switchTo(state.projectId)
    const changed =
      state.runtime.project !== previous.runtime.project ||
      state.localJobs !== previous.localJobs ||
      state.localImages !== previous.localImages
    if (changed) void reportFinishedGeneration(workspace)
  })
  return () => {
    unsubscribeFromStore()
    unsubscribeFromProject()
  }
}
