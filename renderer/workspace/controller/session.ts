/*
 * Moves the workspace from one project to another and applies each runtime that arrives for the
 * open one. Opening a project resets what belonged to the previous one but keeps conversations,
 * which are stored by project. Each runtime is then compared with the project and job followed
 * last, and only a difference changes prompts, specification, count or conversation. The followed
 * project and job are therefore the memory that keeps repeated polls from undoing what the user
 * does in between.
 */
import type { QueryObserverResult } from '@tanstack/react-query'
import type { Project } from '../../api/records/project'
import type { WorkflowJob } from '../../api/records/workflow-job'
import type { WorkflowRuntime } from '../../api/records/workflow-runtime'
import { markAssetsStale, syncProjectList } from './answers'
import { withReturnedInput } from './composer'
import { NO_SENT_ROWS, withConversation } from './conversation-rows'
import { shownImageCount } from './image-count'
import { promptsFollowing } from './prompts'
import { queryParameter } from './query-parameter'
import { withoutRevision } from './revision-source'
import { briefOfProject } from './routing'
import { CLOSED_ROUTING, localConversation } from './select-project'
import { imageSpecFollowing } from './specification'
import { NEW_BRIEF, type Workspace } from './workspace'
import type { LocalConversation, ShownRuntime, WorkspaceState } from './workspace-state'

/**
 * Clearing followedProject along with the rest makes the first project that arrives after a switch
 * count as new, so its prompts and specification are taken over.
 */
export const NOTHING_OF_PROJECT = {
  runtime: { project: undefined, job: undefined, receivedAt: 0, fetching: false, failed: false },
  projectAssets: [],
  localJobs: [],
  localImages: [],
  promptDrafts: {},
  promptEditBase: undefined,
  editablePromptKeys: {},
  followedProject: undefined,
} as const satisfies Partial<WorkspaceState>

/** An address without a project leads back to a brief that is under way or was refused. */
export function visitAddress(workspace: Workspace, path: string): void {
  const named = queryParameter(path, 'project_id')
  const brief = localConversation(workspace.store.getState(), NEW_BRIEF).pendingMessage
  if (named || brief) openProject(workspace, named)
}

export function openProject({ store }: Workspace, projectId: string): void {
  const state = store.getState()
  // Without this, opening the project already shown would wipe its runtime and drafts.
  if (state.projectId === projectId) return
  const { returned } = localConversation(state, projectId)
  const left = { runtimeMessages: [], insufficientCredits: false }
  // The change to the conversation being left is merged in first, because the next project's
  // conversation is built on this state and both changes have to reach the store together.
  const kept = { ...state, ...withConversation(state, state.projectId, left) }
  const composer = withoutRevision(state)
  store.setState({
    ...NOTHING_OF_PROJECT,
    ...composer,
    ...(returned && withReturnedInput({ ...state, ...composer }, returned)),
    ...withConversation(kept, projectId, { returned: undefined }),
    projectId,
  })
}

/** Whatever brought the runtime, a poll or the answer to a request, its effects are decided here. */
export function showRuntime(
  workspace: Workspace,
  { data, dataUpdatedAt, isFetching, isError }: QueryObserverResult<WorkflowRuntime>,
): void {
  const { store } = workspace
  const before = store.getState()
  const { projectId, followedProject } = before
  const runtime: ShownRuntime = {
    project: data?.project,
    job: data?.job ?? undefined,
    receivedAt: dataUpdatedAt,
    fetching: isFetching,
    failed: isError,
  }
  // Without data only the runtime's own fields change; drafts, specification and conversation stay
  // as they are.
  if (!data) {
    store.setState({ runtime })
    return
  }
  const { project, job } = data
  const conversation = localConversation(before)
  const outcome = job && followJob(conversation, project, job)
  // Runtime and effects go into the store in one step, all computed from the same earlier state.
  store.setState({
    runtime,
    ...(project !== followedProject && followProject(before, project)),
    ...(outcome && withConversation(before, projectId, outcome)),
  })
  if (project !== followedProject) syncProjectList(workspace, project)
  // The conversation was read before the update, so a job first seen as succeeded does not mark
  // assets stale; one followed as running and now succeeded does.
  if (outcome && conversation.followedJob && job.status === 'succeeded') {
    markAssetsStale(workspace, projectId)
  }
}

function followProject(state: WorkspaceState, project: Project): Partial<WorkspaceState> {
  const followed = { followedProject: project, ...promptsFollowing(state, project) }
  // A restored state keeps its specification and count for this one project. The flag is used up
  // here, so later changes are followed normally.
  if (state.restored) return { ...followed, restored: false }
  const count = project.target_image_count
  // An unchanged count must not move the slider under the user's hand.
  const isNewCount =
    state.imageSpecProjectId !== project.id || state.followedProject?.target_image_count !== count
  return {
    ...followed,
    ...imageSpecFollowing(state, project),
    ...(isNewCount && shownImageCount(count)),
  }
}

/** What the job's progress changes on the page; nothing while it stands where it stood. */
function followJob(
  conversation: LocalConversation,
  project: Project,
  job: WorkflowJob,
): Partial<LocalConversation> | undefined {
  const { followedJob, routing, regenerationMarker } = conversation
  // Returning nothing keeps a repeated poll from resetting routing or sent rows again.
  if (followedJob && isSameStand(followedJob, job)) return undefined
  switch (job.status) {
    case 'queued':
    case 'running':
      // Whoever chose the designer, the choice is made.
      return { followedJob: job, routing: { ...CLOSED_ROUTING, brief: routing.brief } }
    case 'waiting_input': {
      const evaluation = job.wait_reason === 'designer_selection' && job.result?.routing
      // Without an evaluation, the job is merely recorded by the last return.
      if (!evaluation) break
      const brief = routing.brief ?? briefOfProject(project)
      return { followedJob: job, routing: { ...routing, brief, evaluation } }
    }
    case 'succeeded':
      return {
        ...NO_SENT_ROWS,
        followedJob: job,
        regenerationMarker: undefined,
        promptRegenerationPendingKey: undefined,
        insufficientCredits: false,
        routing: CLOSED_ROUTING,
      }
    case 'failed':
    case 'canceled':
    case 'outcome_unknown':
      return {
        followedJob: job,
        regenerationMarker: regenerationMarker && { ...regenerationMarker, status: 'failed' },
      }
  }
  return { followedJob: job }
}

/**
 * Only these fields make a new stand, so a growing elapsed_seconds has no effect. The routing
 * result is compared by identity, not by content.
 */
function isSameStand(one: WorkflowJob, other: WorkflowJob): boolean {
  return (
    one.id === other.id &&
    one.status === other.status &&
    one.wait_reason === other.wait_reason &&
    one.result?.routing === other.result?.routing
  )
}
