/*
 * Turns an order for images into a run on the service or on a local model. generateImages checks
 * the state first, then settles direction and specification through prepareProject, and hands the
 * project that comes out of it to startGeneration. Each step works on the project returned by the
 * one before, because the hash of its manifest goes out with the order. The choice between service
 * and local model is read from the store after those requests, so a change made meanwhile counts.
 * An ended job that can be retried runs through all of it: it lifts a refusal, keeps the
 * specification from being saved, and can turn the order into a retry.
 */
import { errorMessageText } from '../../api/client/error-message-text'
import type { ImageSpec } from '../../api/records/image-spec'
import type { Project } from '../../api/records/project'
import { isUnifiedProposalDirection } from '../../api/records/read-image-plan'
import type { WorkflowJob } from '../../api/records/workflow-job'
import type { WorkflowRuntime } from '../../api/records/workflow-runtime'
import {
  fetchWorkflowRuntime,
  postDirectionSelection,
  postGenerate,
  postJobRetry,
} from '../../api/workspace-api'
import { SERVER_MODEL } from '../composer/model-choice'
import { projectImageCount } from '../image-spec/project-image-count'
import { acceptProject, acceptRuntime, refetchRuntime } from './answers'
import {
  addErrorMessage,
  changeConversation,
  NO_SENT_ROWS,
  sentMessage,
  waitingMessage,
} from './conversation-rows'
import { submitLocalGeneration } from './local-generation'
import { showNotice } from './notices'
import { promptDirty } from './plan-prompts'
import { whileUnderWay } from './requests'
import { isUnderWay } from './select-activity'
import { canRetryJob } from './select-job'
import { isUnfinished, lastGeneration, localFirstImages } from './select-local-images'
import { isRetired } from './select-project'
import { showServerFailure } from './server-failure'
import { adoptImageSpec, commitImageSpec, saveImageSpec } from './specification'
import type { Workspace } from './workspace'
import type { WorkspaceNotice, WorkspaceState } from './workspace-state'

/** Makes the images of a direction, on the service or with the user's own model. */
export async function generateImages(workspace: Workspace, wantedId?: string): Promise<void> {
  const state = workspace.store.getState()
  // These two cases end without a word; the refusals further down are the ones that show a notice.
  if (isRetired(state) || state.runtime.failed) return
  // Saving prompts and ordering images both depend on the manifest, so a call during either is
  // dropped, not queued.
  if (isUnderWay(state, 'savePlanPrompts', 'generateImages')) return
  const refusal = refusalToGenerate(state)
  if (refusal) {
    showNotice(workspace, refusal.kind, refusal.message)
    return
  }
  const { project } = state.runtime
  // The id from the caller wins, then the project's selection, then its first direction. With `||`
  // an empty string falls through just like a missing id.
  const directionId = wantedId || project?.selected_direction_id || project?.directions?.[0]?.id
  if (!project || !directionId) {
    showNotice(workspace, 'error', '请先创建项目并生成创意方向。')
    return
  }
  const direction = project.directions?.find(({ id }) => id === directionId)
  // An id that is not among the project's directions asks for no manifest here and passes on.
  const needsManifest = direction !== undefined && isUnifiedProposalDirection(direction)
  // The refetch may bring the manifest, but nothing is ordered afterwards: the user has to start
  // again.
  if (needsManifest && !project.generation_manifest?.sha256) {
    showNotice(workspace, 'error', '当前方案缺少生图清单，请刷新项目后重试。')
    await refetchRuntime(workspace, project.id)
    return
  }
  await whileUnderWay(workspace, 'generateImages', project.id, async () => {
    // Taken once and handed on, so that saving, ordering and adopting all use the same values,
    // whatever the user changes during the requests.
    const spec = commitImageSpec(workspace, false)
    const prepared = await prepareProject(workspace, project, directionId, spec)
    // The user may look at another project by now and would not see what this one costs.
    if (prepared && workspace.store.getState().projectId === prepared.id) {
      await startGeneration(workspace, prepared, spec)
    }
  })
}

/**
 * The order of the checks counts. An unfinished local generation is reported even without a
 * project, while a missing project gives undefined, since generateImages has its own message for
 * that.
 */
function refusalToGenerate(state: WorkspaceState): WorkspaceNotice | undefined {
  const { localJobs, runtime } = state
  const { project } = runtime
  if (isUnfinished(lastGeneration(localJobs))) {
    const message = '请在本机图片任务中继续或重试未完成图片，成功图片会保留。'
    return { kind: 'info', message }
  }
  if (!project) return undefined
  // Variants of a job that can be retried do not count as made, or the rest of its images could
  // never be ordered. Local images count once they reach the project's number: with 4 wanted, 3 do
  // not refuse the order by this test, and 4 do.
  const isMade =
    project.status === 'delivered' ||
    ((project.variants ?? []).length > 0 && !endedJob(state)) ||
    localFirstImages(state).length >= projectImageCount(project)
  if (isMade) return { kind: 'error', message: '当前项目已经生成过候选图。' }
  // An edited draft in any direction blocks the order, not just in the one to be made. The order
  // to the service carries no prompt texts, only the hash of the manifest, so unsaved text would
  // be left out.
  if ((project.directions ?? []).some((direction) => promptDirty(state, direction))) {
    return { kind: 'error', message: '请先保存提示词，再生成图片。' }
  }
  return undefined
}

/** Settles direction and specification, which decide the manifest that the images are made from. */
async function prepareProject(
  workspace: Workspace,
  project: Project,
  directionId: string,
  spec: ImageSpec,
): Promise<Project | undefined> {
  // The request is spared where the project already has this direction selected.
  const selected =
    project.selected_direction_id === directionId
      ? project
      : await selectDirection(workspace, project.id, directionId)
  // Two cases leave here: undefined after a failed selection, which stops generateImages, and a
  // project without a manifest, which goes on without its specification being saved.
  if (!selected?.generation_manifest) return selected
  // The retry of a failed job brings the specification; a changed manifest would be a new order.
  if (selected.status === 'failed' && endedJob(workspace.store.getState())) return selected
  return saveImageSpec(workspace, selected.id, spec)
}

/**
 * Deals with its own failure by writing it into the conversation and returning undefined, so that
 * the caller has only the result to test.
 */
async function selectDirection(
  workspace: Workspace,
  projectId: string,
  directionId: string,
): Promise<Project | undefined> {
  return whileUnderWay(workspace, 'selectDirection', projectId, async () => {
    try {
      const { project } = await postDirectionSelection(projectId, directionId)
      acceptProject(workspace, project)
      return project
    } catch (error) {
      addErrorMessage(workspace, projectId, `服务器图片模型生成失败：${errorMessageText(error)}`)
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
  // The rows are set before the request, so the user sees the order at once. On the service path a
  // failure takes them back.
  changeConversation(workspace, project.id, {
    pendingMessage: sentMessage('desktop-generate-user', 'user_message', '生成图片'),
    waitingMessage: waitingMessage(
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
  // Taken before the order is sent: orderImages compares the id of this job with the job that the
  // service names afterwards.
  const ended = endedJob(workspace.store.getState())
  changeConversation(workspace, id, { insufficientCredits: false })
  await whileUnderWay(workspace, 'generateOnServer', id, async () => {
    try {
      const runtime = await orderImages(project, spec, ended)
      // Only the waiting row goes here; the user's own row is left to whatever follows from the
      // accepted runtime.
      changeConversation(workspace, id, { waitingMessage: undefined })
      acceptRuntime(workspace, runtime)
      adoptImageSpec(workspace, spec, runtime.project)
    } catch (error) {
      changeConversation(workspace, id, NO_SENT_ROWS)
      showServerFailure(workspace, id, error)
    }
  })
}

async function orderImages(
  { id, generation_manifest }: Project,
  spec: ImageSpec,
  ended: WorkflowJob | undefined,
): Promise<WorkflowRuntime> {
  const answer = await postGenerate(id, spec, generation_manifest?.sha256)
  // Without an ended job the answer belongs to a new order and needs no second look.
  if (!ended) return answer
  // The service repeats its answer to an order that it knows, although that job has ended since.
  const runtime = await fetchWorkflowRuntime(id)
  const { job } = runtime
  // Say job A had ended. If the fresh runtime still names A and it is retryable, A is retried with
  // this specification. If it names another job B, the runtime is returned as it is, because a
  // retry would then go to the wrong job.
  return job?.id === ended.id && job.retryable ? postJobRetry(job.id, spec) : runtime
}

/** The last job of the service, where it ended without all of its images and can go on. */
function endedJob(state: WorkspaceState): WorkflowJob | undefined {
  // Undefined for a local model, so the service's job has no say there: existing variants then
  // refuse the order.
  return state.modelChoice === SERVER_MODEL && canRetryJob(state) ? state.runtime.job : undefined
}
