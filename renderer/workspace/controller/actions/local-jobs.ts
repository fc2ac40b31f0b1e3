import type { LocalImageJob, LocalImageJobAction } from '../../../../contract/local-images'
import { DesktopApiError } from '../../../api/client/desktop-api-error'
import { desktopClient } from '../../../api/client/desktop-client'
import { localImagesKey, localJobsKey, runtimeKey } from '../../../api/queries/query-keys'
import type { ImageSpec } from '../../../api/records/image-spec'
import type { Project } from '../../../api/records/project'
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'
import { postLocalCompletion } from '../../../api/workspace-api'
import type { LocalJobAction } from '../../delivery/local-job-summary'
import { localSpecFields, sameImageSpec } from '../../image-spec/normalize-image-spec'
import { isRequestPending } from '../selectors/activity'
import { isServerJobActive } from '../selectors/job'
import { canDeliver, lastGeneration } from '../selectors/local-images'
import { isRetired } from '../selectors/project'
import { hasUnsavedPrompts } from '../selectors/prompts'
import type { Workspace } from '../state/workspace'
import {
  clearErrorMessages,
  NO_PENDING_MESSAGES,
  updateConversation,
} from '../updates/conversation'
import { enqueueManifestWrite } from '../updates/enqueue-manifest-write'
import { localImagesQuery } from '../updates/project-queries'
import { refetchRuntime, setOpenProject } from '../updates/query-cache'
import { showError, showToast } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'
import { SAVE_PROMPTS_FIRST } from './generation'
import { commitImageSpec, saveImageSpec } from './image-spec'
import { generationRequest } from './local-generation'
import { selectedProfileId } from './local-request'

const REPEAT_AFTER_MS = 3_000
const REPEAT_FOR_MS = 60_000
const REPORT_FAILED = '本机图片已生成，但项目状态同步失败：'

export async function runLocalJobAction(
  workspace: Workspace,
  { action, id }: { action: LocalJobAction; id: string },
): Promise<void> {
  const { store, queryClient } = workspace
  const state = store.getState()
  const { projectId } = state
  if (isRetired(state) || isRequestPending(state, 'runLocalJobAction')) return
  const job = state.localJobs.find((candidate) => candidate.id === id)
  const { project } = state.runtime
  if (!job || !project) return
  await trackRequest(workspace, 'runLocalJobAction', projectId, async () => {
    try {
      const profileId = selectedProfileId(state.modelChoice)
      const current = action === 'cancel' ? {} : await currentRequestFields(workspace, job)
      if (!current) return
      await desktopClient.images.jobAction(action, { jobId: id, profileId, ...current })
      if (job.kind === 'prompt_regeneration' && action !== 'cancel') {
        // The regenerated image is shown with a request message of its own.
        updateConversation(workspace, projectId, { regenerationMarker: undefined })
        clearErrorMessages(workspace, projectId)
      }
      await Promise.all([
        queryClient.invalidateQueries({ queryKey: localJobsKey(projectId) }),
        queryClient.invalidateQueries({ queryKey: localImagesKey(projectId) }),
      ])
    } catch (error) {
      showError(workspace, error)
    }
  })
}

/** The current fields of a retry's request, or undefined after showing why there are none. */
async function currentRequestFields(
  workspace: Workspace,
  { kind, projectId, items }: LocalImageJob,
): Promise<Pick<LocalImageJobAction['retry']['input'], 'request' | 'imageSpec'> | undefined> {
  const spec = commitImageSpec(workspace, false)
  // A revision has a prompt of its own.
  if (kind === 'revision') return { imageSpec: localSpecFields(spec) }
  const saved = await savedProject(workspace, projectId, spec)
  const state = workspace.store.getState()
  if (!saved) return undefined
  const planIndex = kind === 'generation' ? undefined : items[0]?.planIndex
  if (hasUnsavedPrompts(state, planIndex)) {
    showToast(workspace, 'error', SAVE_PROMPTS_FIRST)
    return undefined
  }
  return { request: generationRequest(state, saved, spec) }
}

/** The images can be delivered only under the manifest of the saved prompts and size. */
async function savedProject(
  workspace: Workspace,
  projectId: string,
  spec: ImageSpec,
): Promise<Project | undefined> {
  const { queryClient } = workspace
  // Wait for edited prompts and sizes that are still being saved.
  await enqueueManifestWrite(workspace, () => refetchRuntime(workspace, projectId))
  const saved = queryClient.getQueryData<WorkflowRuntime>(runtimeKey(projectId))?.project
  const isSpecSaved = !saved?.generation_manifest || sameImageSpec(spec, saved)
  return isSpecSaved ? saved : saveImageSpec(workspace, projectId, spec)
}

/**
 * Reports the open project's finished local generation to the service. Once the report has failed,
 * it is sent again, without repeating the error, each time the project is read.
 */
export async function reportFinishedGeneration(workspace: Workspace): Promise<void> {
  const { store, queryClient } = workspace
  const state = store.getState()
  const { runtime, generationReport } = state
  const { project } = runtime
  const job = lastGeneration(state.localJobs)
  if (!project || isRetired(state) || project.status === 'delivered') return
  if (job?.status !== 'succeeded') return
  const isRepeated = generationReport?.jobId === job.id
  // The service may be generating the images itself by now.
  const canRepeat =
    generationReport?.failed && canDeliver(job, project) && !isServerJobActive(state)
  if (isRepeated && !canRepeat) return
  const kind = isRepeated ? 'repeatGenerationReport' : 'reportLocalGenerationComplete'
  if (isRequestPending(state, kind)) return
  await trackRequest(workspace, kind, project.id, async () => {
    // The cached image list can be older than the job list and miss the last image.
    const { items } = await queryClient
      .fetchQuery({ ...localImagesQuery(project.id), staleTime: 0 })
      .catch(() => ({ items: [] }))
    const saved = new Set(items.map(({ id }) => id))
    const results = job.items.flatMap((item) => item.results)
    // The user may have deleted an image, which then has to be generated again.
    if (!results.every(({ id }) => saved.has(id))) return
    setGenerationReport(workspace, job, false)
    await reportLocalGenerationComplete(workspace, project, job, isRepeated)
  })
}

async function reportLocalGenerationComplete(
  workspace: Workspace,
  project: Project,
  job: LocalImageJob,
  isRepeated: boolean,
): Promise<void> {
  const { items, workflowManifestSha256 } = job
  const images = items.flatMap(({ results }) => results)
  const showFailure = (error: unknown) => showError(workspace, error, REPORT_FAILED)
  const report = () =>
    postLocalCompletion(project.id, {
      imageCount: Math.max(1, images.length),
      manifestSha256: workflowManifestSha256,
      profileName: images[0]?.profileName ?? '',
      modelId: images[0]?.modelId ?? '',
    })
  try {
    if (project.generation_manifest && !workflowManifestSha256) {
      throw new Error(
        '这批图片由旧版客户端生成，任务未记录方案版本；图片仍保存在本机，当前项目无法自动同步交付状态。请先下载保存图片。',
      )
    }
    const response = isRepeated
      ? await report()
      : await repeatUntilHandled(workspace, report, showFailure)
    updateConversation(workspace, project.id, { insufficientCredits: false })
    setOpenProject(workspace, response.project)
    showToast(workspace, 'success', '本机图片已生成并保存到本地。')
  } catch (error) {
    if (!isRepeated) showFailure(error)
    // The project may have changed, in which case its images can be generated anew. Only later
    // responses send the report again.
    void refetchRuntime(workspace, project.id).then(() => setGenerationReport(workspace, job, true))
  }
  // A message that is being sent during a repeated report is not its own.
  if (!isRepeated) updateConversation(workspace, project.id, NO_PENDING_MESSAGES)
}

function setGenerationReport(
  { store, isOpen }: Workspace,
  { id: jobId, projectId }: LocalImageJob,
  failed: boolean,
): void {
  if (isOpen(projectId)) store.setState({ generationReport: { jobId, failed } })
}

/**
 * Repeats the request until the service can be reached, for a minute after an error of the service,
 * and once after a rejection. `onFirstFailure` is called before the first repetition.
 */
function repeatUntilHandled<Result>(
  { queryClient }: Workspace,
  send: () => Promise<Result>,
  onFirstFailure: (error: unknown) => void,
): Promise<Result> {
  let firstErrorAt: number | undefined
  let rejections = 0
  const mutation = queryClient.getMutationCache().build(queryClient, {
    networkMode: 'always',
    mutationFn: send,
    retry(failureCount, error) {
      if (failureCount === 0) onFirstFailure(error)
      if (!(error instanceof DesktopApiError)) return true
      firstErrorAt ??= Date.now()
      if (error.status < 500) rejections += 1
      return rejections < 2 && Date.now() - firstErrorAt < REPEAT_FOR_MS
    },
    retryDelay: REPEAT_AFTER_MS,
  })
  return mutation.execute(undefined)
}
