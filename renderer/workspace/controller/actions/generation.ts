/*
 * Starts the images of a project's direction. `generateImages` turns away calls that can't go
 * ahead, saves the direction and the image spec, and then passes the project to the server model
 * or a local one. On the server path the answer may name an older job, and `startServerJob` then
 * decides whether to retry, replace or just show what is there. `trackRequest` marks the run as
 * pending, which is what makes a second call return early.
 */
import type { ImageSpec } from '../../../api/records/image-spec'
import type { Project } from '../../../api/records/project'
import { isUnifiedProposalDirection } from '../../../api/records/read-image-plan'
import { isRetryableJob, isStoppedJob, type WorkflowJob } from '../../../api/records/workflow-job'
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'
import {
  fetchWorkflowRuntime,
  postDirectionSelection,
  postGenerate,
  postJobRetry,
} from '../../../api/workspace-api'
import { SERVER_MODEL } from '../../composer/models/model-choice'
import { projectImageCount } from '../../image-spec/project-image-count'
import { isRequestPending } from '../selectors/activity'
import { canContinueServerJob } from '../selectors/job'
import { localInitialImages, unfinishedGeneration } from '../selectors/local-images'
import { isRetired, settledVariants } from '../selectors/project'
import { hasUnsavedPrompts } from '../selectors/prompts'
import type { Workspace } from '../state/workspace'
import type { WorkspaceState, WorkspaceToast } from '../state/workspace-state'
import {
  createUserMessage,
  createWaitingMessage,
  NO_PENDING_MESSAGES,
  updateConversation,
} from '../updates/conversation'
import { acceptRuntime, refetchRuntime, setOpenProject } from '../updates/query-cache'
import { showServerError } from '../updates/server-error'
import { showToast } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'
import { adoptImageSpec, commitImageSpec, saveImageSpec } from './image-spec'
import { submitLocalGeneration } from './local-generation'

export const SAVE_PROMPTS_FIRST = '请先保存提示词，再生成图片。'

/** Generates a direction's images with the server model or the selected local model. */
export async function generateImages(
  workspace: Workspace,
  requestedDirectionId?: string,
): Promise<void> {
  const state = workspace.store.getState()
  // These two checks and the next one return without a word, while the blockers after them explain
  // themselves in a toast.
  if (isRetired(state) || state.runtime.failed) return
  if (isRequestPending(state, 'savePlanPrompts', 'generateImages')) return
  const blocker = generationBlocker(state)
  if (blocker) {
    showToast(workspace, blocker.kind, blocker.message)
    return
  }
  const { project } = state.runtime
  // A requested direction comes first, then the one already selected, then the first in the list.
  // `||` also skips empty ids.
  const directionId =
    requestedDirectionId || project?.selected_direction_id || project?.directions?.[0]?.id
  if (!project || !directionId) {
    showToast(workspace, 'error', '请先创建项目并生成创意方向。')
    return
  }
  const direction = project.directions?.find(({ id }) => id === directionId)
  // A direction id that isn't in the project leaves `direction` undefined and skips the manifest
  // check. Only unified proposals need the hash at this point.
  const needsManifest = direction !== undefined && isUnifiedProposalDirection(direction)
  if (needsManifest && !project.generation_manifest?.sha256) {
    showToast(workspace, 'error', '当前方案缺少生图清单，请刷新项目后重试。')
    await refetchRuntime(workspace, project.id)
    return
  }
  await trackRequest(workspace, 'generateImages', project.id, async () => {
    // The spec is fixed once, before the first request, and the same value goes through
    // preparation and start. A size changed in the meantime doesn't alter this run.
    const spec = commitImageSpec(workspace, false)
    const prepared = await prepareProject(workspace, project, directionId, spec)
    // Do not spend credits on a project that the user has left in the meantime.
    if (prepared && workspace.store.getState().projectId === prepared.id) {
      await startGeneration(workspace, prepared, spec)
    }
  })
}

function generationBlocker(state: WorkspaceState): WorkspaceToast | undefined {
  const { project } = state.runtime
  // Checked before the project, so unfinished local work blocks a new generation even when no
  // project is loaded.
  if (unfinishedGeneration(state)) {
    const message = '请在本机图片任务中继续或重试未完成图片，成功图片会保留。'
    return { kind: 'info', message }
  }
  if (!project) return undefined
  const imageCount = projectImageCount(project)
  // With an image count of 4, four settled variants block unless the server job can be continued,
  // and four initial local images always block. Three of either kind don't.
  const isAlreadyGenerated =
    project.status === 'delivered' ||
    (settledVariants(state).length >= imageCount && !canContinueServerJob(state)) ||
    localInitialImages(state).length >= imageCount
  if (isAlreadyGenerated) return { kind: 'error', message: '当前项目已经生成过候选图。' }
  return hasUnsavedPrompts(state) ? { kind: 'error', message: SAVE_PROMPTS_FIRST } : undefined
}

/** Saves the direction and the image spec, which determine the generation manifest. */
async function prepareProject(
  workspace: Workspace,
  project: Project,
  directionId: string,
  spec: ImageSpec,
): Promise<Project | undefined> {
  const selected =
    project.selected_direction_id === directionId
      ? project
      : await selectDirection(workspace, project.id, directionId)
  // Passes on undefined after a failed selection, which stops the caller. A project without a
  // manifest is returned without saving the spec.
  if (!selected?.generation_manifest) return selected
  // The retry request carries the image spec. Saving it here would change the manifest, which would
  // start a new job instead.
  const continuesJob = canContinueServerJob(workspace.store.getState())
  if (selected.status === 'failed' && continuesJob) return selected
  return saveImageSpec(workspace, selected.id, spec)
}

async function selectDirection(
  workspace: Workspace,
  projectId: string,
  directionId: string,
): Promise<Project | undefined> {
  return trackRequest(workspace, 'selectDirection', projectId, async () => {
    try {
      const { project } = await postDirectionSelection(projectId, directionId)
      // The new selection and its manifest go into the shared state before the caller continues.
      setOpenProject(workspace, project)
      return project
    } catch (error) {
      // The error has been reported here, so undefined is enough to tell the caller to stop.
      showServerError(workspace, projectId, error, '服务器图片模型生成失败：')
      return undefined
    }
  })
}

async function startGeneration(
  workspace: Workspace,
  project: Project,
  spec: ImageSpec,
): Promise<void> {
  const onServer = workspace.store.getState().modelChoice === SERVER_MODEL
  // The messages appear before the request is sent, so the user sees a reaction at once. Only the
  // text of the waiting row depends on the model.
  updateConversation(workspace, project.id, {
    pendingMessage: createUserMessage('desktop-generate-user', 'user_message', '生成图片'),
    waitingMessage: createWaitingMessage(
      'desktop-generate-designer',
      onServer ? '正在生成图片。' : '正在调用本机图片模型。',
    ),
  })
  if (onServer) await generateOnServer(workspace, project, spec)
  else await submitLocalGeneration(workspace, project, spec)
}

async function generateOnServer(
  workspace: Workspace,
  project: Project,
  spec: ImageSpec,
): Promise<void> {
  const { id } = project
  const { job } = workspace.store.getState().runtime
  // Read before the request, as the state to compare with afterwards. A job that is still running
  // is passed as undefined, and the service's first answer is then accepted as it is.
  const stoppedJob = job && isStoppedJob(job) ? job : undefined
  updateConversation(workspace, id, { insufficientCredits: false })
  await trackRequest(workspace, 'generateOnServer', id, async () => {
    try {
      const runtime = await startServerJob(project, spec, stoppedJob)
      // A success removes only the waiting row and keeps the user's message. A failure removes
      // both.
      updateConversation(workspace, id, { waitingMessage: undefined })
      acceptRuntime(workspace, runtime)
      adoptImageSpec(workspace, spec, runtime.project)
    } catch (error) {
      updateConversation(workspace, id, NO_PENDING_MESSAGES)
      showServerError(workspace, id, error)
    }
  })
}

/**
 * Generates the project's current prompts. For a known idempotency key the service only replays its
 * old response. If that job has stopped, it is retried or, if it can't be, replaced by a new one.
 */
async function startServerJob(
  project: Project,
  spec: ImageSpec,
  stoppedJob: WorkflowJob | undefined,
  replacedJobId?: string,
): Promise<WorkflowRuntime> {
  const response = await postGenerate(project, spec, replacedJobId)
  const jobId = response.job?.id
  // Without a stopped job the answer needs no check. If the service names the very job that was to
  // be replaced, asking again would bring the same answer, so the recursion ends here.
  if (!stoppedJob || jobId === replacedJobId) return response
  // A replayed response can be outdated, so the job's present state is fetched before anything is
  // retried.
  const runtime = await fetchWorkflowRuntime(project.id)
  const { job } = runtime
  // A job has been started, by this request or elsewhere.
  if (job?.id !== stoppedJob.id || job.status !== stoppedJob.status) return runtime
  // Say job B has stopped. If the answer names B and it can be retried, B goes on with the new
  // spec. If it names an older job A, the last line asks again with A as the job to replace.
  if (job.id === jobId && isRetryableJob(job)) return postJobRetry(job.id, spec)
  return startServerJob(project, spec, stoppedJob, jobId)
}
