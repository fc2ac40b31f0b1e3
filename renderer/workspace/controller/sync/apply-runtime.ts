/*
 * Turns each result of the runtime query into store changes. The project's and the job's effects
 * are computed from one snapshot and written in a single update; only then are pending input, the
 * project list and the assets dealt with. A project record that is already applied and a job whose
 * state is the same are skipped, so that repeated polls do not overwrite what the user has edited
 * in the meantime.
 */
import type { QueryObserverResult } from '@tanstack/react-query'
import type { Project } from '../../../api/records/project'
import { isActiveJobStatus, type WorkflowJob } from '../../../api/records/workflow-job'
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'
import { normalizeImageSpec } from '../../image-spec/normalize-image-spec'
import { supportedImageSpec } from '../selectors/image-spec'
import { needsDesigner } from '../selectors/job'
import { CLOSED_ROUTING, localConversation } from '../selectors/project'
import { imageCountState, imageSpecState } from '../state/image-spec-state'
import type { Workspace } from '../state/workspace'
import type {
  LocalConversation,
  PendingBrief,
  RuntimeState,
  WorkspaceState,
} from '../state/workspace-state'
import {
  NO_PENDING_MESSAGES,
  withConversation,
  withoutErrorMessages,
} from '../updates/conversation'
import { promptsFromProject } from '../updates/prompt-drafts'
import { markAssetsStale, syncProjectList } from '../updates/query-cache'
import { settlePendingInput } from '../updates/restore-input'

/** Applies a new runtime to the store, whether it came from a poll or from a request's response. */
export function applyRuntime(
  workspace: Workspace,
  { data, dataUpdatedAt, isFetching, isError }: QueryObserverResult<WorkflowRuntime>,
): void {
  const { store } = workspace
  const previous = store.getState()
  const { projectId, appliedProject } = previous
  const runtime: RuntimeState = {
    project: data?.project,
    job: data?.job ?? undefined,
    receivedAt: dataUpdatedAt,
    fetching: isFetching,
    failed: isError,
  }
  // Without data there is nothing to apply, but the fetching and failed flags must still reach the
  // store.
  if (!data) {
    store.setState({ runtime })
    return
  }
  const { project, job } = data
  const conversation = localConversation(previous)
  const { appliedJob } = conversation
  const outcome = job && conversationFromJob(conversation, project, job)
  // A job that was not active has changed, so a request that seemed to fail has been received.
  const isReceived = outcome && appliedJob && !isActiveJobStatus(appliedJob.status)
  store.setState({
    runtime,
    ...(isReceived && previous.toast?.kind === 'error' && { toast: undefined }),
    ...(project !== appliedProject && stateFromProject(previous, project)),
    ...(outcome && withConversation(previous, projectId, outcome)),
  })
  // Runs after the update, so that reads of the store in this step see the new runtime.
  settlePendingInput(workspace)
  if (project !== appliedProject) syncProjectList(workspace, project)
  // On the first response there is no `appliedJob`, so opening a project that finished earlier
  // marks nothing. A job that goes from running to succeeded does so once, because the next poll
  // with the same state has no outcome.
  if (outcome && appliedJob && job.status === 'succeeded') {
    markAssetsStale(workspace, projectId)
  }
}

function stateFromProject(state: WorkspaceState, project: Project): Partial<WorkspaceState> {
  const applied = { appliedProject: project, ...promptsFromProject(state, project) }
  // State restored after an update wins over the project's spec and count this one time. Clearing
  // the flag lets the next changed record apply in full.
  if (state.restored) return { ...applied, restored: false }
  const count = project.target_image_count
  // Reapplying an unchanged count would move the slider while the user drags it.
  const isNewCount =
    state.imageSpecProjectId !== project.id || state.appliedProject?.target_image_count !== count
  // If the last and the new record both have a target of 4, a count of 6 chosen in between stays;
  // a new target of 5 replaces it.
  return {
    ...applied,
    ...imageSpecFromProject(state, project),
    ...(isNewCount && imageCountState(count)),
  }
}

/** The conversation changes caused by the job's state; `undefined` if the state is unchanged. */
function conversationFromJob(
  conversation: LocalConversation,
  project: Project,
  job: WorkflowJob,
): Partial<LocalConversation> | undefined {
  const { appliedJob, routing, regenerationMarker } = conversation
  if (appliedJob && isSameJobState(appliedJob, job)) return undefined
  // The designer has been selected, possibly on another device or by a request that failed.
  const afterSelection = {
    ...(routing.evaluation && NO_PENDING_MESSAGES),
    appliedJob: job,
    routing: { ...CLOSED_ROUTING, brief: routing.brief },
  }
  switch (job.status) {
    case 'queued':
    case 'running':
      // `afterSelection` is spread last, so its fields win over those of the first spread.
      return { ...withoutErrorMessages(conversation), ...afterSelection }
    case 'waiting_input': {
      // A job that waits for something other than a designer closes the routing panel, while one
      // that needs a designer opens it with the job's evaluation. If the evaluation is absent,
      // `break` leads to the final return, which records the job and changes nothing else.
      if (!needsDesigner(job)) return afterSelection
      const evaluation = job.result?.routing
      if (!evaluation) break
      // The brief kept in the conversation is preferred, because one rebuilt from the project has
      // no assets or routing notes.
      const brief = routing.brief ?? briefFromProject(project)
      return { appliedJob: job, routing: { ...routing, brief, evaluation } }
    }
    case 'succeeded':
      return {
        ...NO_PENDING_MESSAGES,
        ...withoutErrorMessages(conversation),
        appliedJob: job,
        regenerationMarker: undefined,
        promptRegenerationPendingKey: undefined,
        insufficientCredits: false,
        routing: CLOSED_ROUTING,
      }
    case 'failed':
    case 'canceled':
    case 'outcome_unknown':
      // Routing and the pending message are left as they are. An existing marker turns to failed,
      // and none is created if there was none.
      return {
        appliedJob: job,
        regenerationMarker: regenerationMarker && { ...regenerationMarker, status: 'failed' },
      }
  }
  return { appliedJob: job }
}

/**
 * The routing result is compared by reference, so an equal copy counts as a change.
 */
function isSameJobState(previous: WorkflowJob, current: WorkflowJob): boolean {
  return (
    previous.id === current.id &&
    previous.status === current.status &&
    previous.wait_reason === current.wait_reason &&
    previous.result?.routing === current.result?.routing
  )
}

/** Rebuilds the brief for designer routing when a project is reopened. */
function briefFromProject(project: Project): PendingBrief {
  return {
    content: project.brief_summary ?? '',
    assets: [],
    count: project.target_image_count,
    spec: normalizeImageSpec(project),
    useDesignerDefaultImageSpec: true,
    routingNotes: '',
  }
}

/** Takes the project's image spec, unless the user has changed the spec for this project. */
function imageSpecFromProject(state: WorkspaceState, project: Project): Partial<WorkspaceState> {
  // The flag counts only for the project that the spec was last taken from. When another project
  // is opened the ids differ, so its spec is taken and the flag is reset.
  if (state.imageSpecTouched && state.imageSpecProjectId === project.id) return {}
  return {
    ...imageSpecState(supportedImageSpec(state, normalizeImageSpec(project))),
    imageSpecTouched: false,
    imageSpecProjectId: project.id,
  }
}
