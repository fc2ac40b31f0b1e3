/*
 * Ties one store of workspace state to the service's queries, the unsent work and the page's path.
 * `start` opens a path and subscribes, `visit` follows later changes of the path, and `stop`
 * unsubscribes and leaves the project, while the store lives on for the next start. Operations and
 * subscriptions share one `workspace` object, whose toasts and navigation depend on whether the
 * page is being visited. Changes of the store switch the project's subscriptions, send a waiting
 * brief and report finished generations.
 */
import type { QueryClient } from '@tanstack/react-query'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { UnsentWork } from '../composer/drafts/unsent-work'
import { readModelChoice } from '../composer/models/model-choice'
import { reportFinishedGeneration } from './actions/local-jobs'
import type { WorkspaceOperations } from './bind-operations'
import { bindOperations } from './bind-operations'
import { INITIAL_STATE } from './state/initial-state'
import { queryParameter } from './state/query-parameter'
import { NEW_BRIEF, type Workspace } from './state/workspace'
import type { WorkspaceState, WorkspaceToast } from './state/workspace-state'
import { applyDesigners, sendPendingDraft } from './sync/apply-designers'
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
import { leaveProject, openPath } from './updates/open-project'
import { storeOpenDraft } from './updates/project-draft'

export interface AgentWorkspaceController {
  readonly store: StoreApi<WorkspaceState>
  readonly operations: WorkspaceOperations
  /** Opens the path and subscribes to the service and the host until `stop`. */
  start(path: string, navigate: (path: string) => void): void
  /** Unsubscribes. Pending requests continue, and their results show at the next `start`. */
  stop(): void
  /** Must be called when the page's path or query changes. */
  visit(path: string): void
}

interface WorkspaceControllerOptions {
  readonly queryClient: QueryClient
  readonly unsentWork: StoreApi<UnsentWork>
  readonly page: PageVisibility
  /** Shows a toast while the user is on another page. */
  readonly showToastElsewhere: (toast: WorkspaceToast) => void
}

/** The workspace's state and behavior, independent of the UI. */
export function createWorkspaceController(
  options: WorkspaceControllerOptions,
): AgentWorkspaceController {
  const { queryClient, unsentWork, page, showToastElsewhere } = options
  // Set from `start` to `stop`, and so also the sign that the page is open.
  let visited: { path: string; navigate: (path: string) => void } | undefined
  let unsubscribers: (() => void)[] = []

  const store = createStore<WorkspaceState>(() => INITIAL_STATE)
  const workspace: Workspace = {
    store,
    queryClient,
    unsentWork,
    // False after `stop`, even though the store may still hold the project's id, so late responses
    // can tell that their page is gone.
    isOpen: (projectId) => visited !== undefined && store.getState().projectId === projectId,
    navigate: (path) => visited?.navigate(path),
    showToast(toast) {
      if (visited) store.setState({ toast })
      else showToastElsewhere(toast)
    },
  }

  function onPrepareUpdate(event: Event) {
    if (visited) saveStateForUpdate(store.getState(), visited.path, event)
  }

  function open(path: string) {
    openPath(workspace, path)
    // The designers may still be in the store from an earlier visit, in which case a new brief
    // needs them applied right here.
    const { projectId, designers } = store.getState()
    if (projectId === NEW_BRIEF && designers.length > 0) applyDesigners(workspace, designers)
  }

  return {
    store,
    operations: bindOperations(workspace),
    start(path, navigate) {
      visited = { path, navigate }
      const unsubscribeFromDraft = store.subscribe((state, previous) => {
        // When the id changes, the new state holds another project's draft, which is no edit by
        // the user.
        if (state.projectId === previous.projectId) storeOpenDraft(workspace, state, previous)
      })
      store.setState({ modelChoice: readModelChoice() })
      open(path)
      page.document.addEventListener('orvanta:update-prepare', onPrepareUpdate)
      unsubscribers = [
        unsubscribeFromDraft,
        () => page.document.removeEventListener('orvanta:update-prepare', onPrepareUpdate),
        subscribeToOpenProject(workspace, page),
        subscribeToLocalSubmissions(workspace),
        subscribeToSharedQueries(workspace),
      ]
    },
    stop() {
      // Unsubscribing comes first, so changes made while leaving reach none of these listeners.
      // `visited` is cleared last and still holds during `leaveProject`.
      for (const unsubscribe of unsubscribers) unsubscribe()
      unsubscribers = []
      leaveProject(workspace)
      visited = undefined
    },
    visit(path) {
      // Updated before the early return, so that an update saves the current path even when the
      // project stays the same.
      if (visited) visited.path = path
      // Also covers a `visit` right after `start` with the same path, which would otherwise leave
      // and reopen the project.
      if (workspace.isOpen(queryParameter(path, 'project_id'))) return
      leaveProject(workspace)
      open(path)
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
    // A new brief has no project on the service yet, so there is nothing to subscribe to.
    if (projectId === NEW_BRIEF) return
    unsubscribers = [
      subscribeToRuntime(workspace, page, projectId),
      subscribeToProjectFiles(workspace, projectId),
    ]
  }
  const unsubscribeFromStore = store.subscribe((state, previous) => {
    if (state.projectId !== previous.projectId) switchTo(state.projectId)
    // A brief waits until the one before it has been accepted.
    if (state.requests !== previous.requests) sendPendingDraft(workspace)
    // Compares references, so an unrelated change such as typing starts no report. After a failed
    // report, each newly received runtime gives another attempt, even if the project is unchanged.
    const changed =
      state.runtime.project !== previous.runtime.project ||
      state.localJobs !== previous.localJobs ||
      state.localImages !== previous.localImages ||
      (state.generationReport?.failed && state.runtime.receivedAt !== previous.runtime.receivedAt)
    if (changed) void reportFinishedGeneration(workspace)
  })
  // After subscribing, because the cached data may include a generation that is still to be reported.
  switchTo(store.getState().projectId)
  return () => {
    unsubscribeFromStore()
    unsubscribeFromProject()
  }
}
