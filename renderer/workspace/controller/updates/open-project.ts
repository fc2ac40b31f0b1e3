import { localConversation } from '../selectors/project'
import { EMPTY_PROJECT_STATE } from '../state/initial-state'
import { queryParameter } from '../state/query-parameter'
import { NEW_BRIEF, type Workspace } from '../state/workspace'
import { withConversation } from './conversation'
import { withRestoredInput } from './restore-input'
import { withoutRevision } from './revision-source'

/**
 * Opens the path's project. A path without a project id opens the new brief, but only if a
 * submitted brief is pending or has failed.
 */
export function openPath(workspace: Workspace, path: string): void {
  const projectId = queryParameter(path, 'project_id')
  const brief = localConversation(workspace.store.getState(), NEW_BRIEF).pendingMessage
  if (projectId || brief) openProject(workspace, projectId)
}

export function openProject({ store }: Workspace, projectId: string): void {
  const state = store.getState()
  if (state.projectId === projectId) return
  const { inputToRestore } = localConversation(state, projectId)
  const cleared = { runtimeMessages: [], insufficientCredits: false }
  const afterLeaving = { ...state, ...withConversation(state, state.projectId, cleared) }
  const composer = withoutRevision(state)
  store.setState({
    ...EMPTY_PROJECT_STATE,
    ...composer,
    ...(inputToRestore && withRestoredInput({ ...state, ...composer }, inputToRestore)),
    ...withConversation(afterLeaving, projectId, { inputToRestore: undefined }),
    projectId,
  })
}
