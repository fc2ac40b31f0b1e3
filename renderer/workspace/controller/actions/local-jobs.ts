import type { LocalGeneration, LocalImageJob } from '../../../../contract/local-images'
import { desktopClient } from '../../../api/client/desktop-client'
import { localImagesKey, localJobsKey } from '../../../api/queries/query-keys'
import type { Project } from '../../../api/records/project'
import { postLocalCompletion } from '../../../api/workspace-api'
import type { LocalJobAction } from '../../delivery/local-job-summary'
import { isRequestPending } from '../selectors/activity'
import { lastGeneration } from '../selectors/local-images'
import { isRetired } from '../selectors/project'
import type { Workspace } from '../state/workspace'
import { NO_PENDING_MESSAGES, updateConversation } from '../updates/conversation'
import { localImagesQuery } from '../updates/project-queries'
import { setOpenProject } from '../updates/query-cache'
import { showError, showToast } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'
import { commitImageSpec } from './image-spec'
import { localSpecFields, selectedProfileId } from './local-request'

export async function runLocalJobAction(
  workspace: Workspace,
  { action, id }: { action: LocalJobAction; id: string },
): Promise<void> {
  const { store, queryClient } = workspace
  const state = store.getState()
  const { projectId } = state
  if (isRetired(state) || isRequestPending(state, 'runLocalJobAction')) return
  const job = state.localJobs.find((candidate) => candidate.id === id)
  // A job bound to a manifest keeps its original image spec.
  const imageSpec =
    action === 'retry' && !job?.workflowManifestSha256
      ? localSpecFields(commitImageSpec(workspace))
      : undefined
  await trackRequest(workspace, 'runLocalJobAction', projectId, async () => {
    try {
      const profileId = selectedProfileId(state.modelChoice)
      await desktopClient.images.jobAction(action, { jobId: id, imageSpec, profileId })
      await Promise.all([
        queryClient.invalidateQueries({ queryKey: localJobsKey(projectId) }),
        queryClient.invalidateQueries({ queryKey: localImagesKey(projectId) }),
      ])
    } catch (error) {
      showError(workspace, error)
    }
  })
}

/** Reports the open project's finished local generation to the service, once. */
export async function reportFinishedGeneration(workspace: Workspace): Promise<void> {
  const { store, queryClient } = workspace
  const state = store.getState()
  const { project } = state.runtime
  const job = lastGeneration(state.localJobs)
  if (!project || isRetired(state) || project.status === 'delivered') return
  if (job?.status !== 'succeeded') return
  if (isReported(workspace, project, state.localImages)) return
  if (isRequestPending(state, 'reportLocalGenerationComplete')) return

  await trackRequest(workspace, 'reportLocalGenerationComplete', project.id, async () => {
    // The cached image list can be older than the job list and miss the last image.
    const { items } = await queryClient
      .fetchQuery({ ...localImagesQuery(project.id), staleTime: 0 })
      .catch(() => ({ items: [] }))
    if (items.length === 0 || isReported(workspace, project, items)) return
    store.setState(({ reportedGenerations }) => ({
      reportedGenerations: [...reportedGenerations, reportKey(project, items)],
    }))
    await reportLocalGenerationComplete(workspace, project, job)
  })
}

async function reportLocalGenerationComplete(
  workspace: Workspace,
  project: Project,
  { items, workflowManifestSha256 }: LocalImageJob,
): Promise<void> {
  const images = items.flatMap(({ results }) => results)
  try {
    if (project.generation_manifest && !workflowManifestSha256) {
      throw new Error(
        '这批图片由旧版客户端生成，任务未记录方案版本；图片仍保存在本机，当前项目无法自动同步交付状态。请先下载保存图片。',
      )
    }
    const response = await postLocalCompletion(project.id, {
      imageCount: Math.max(1, images.length),
      manifestSha256: workflowManifestSha256,
      profileName: images[0]?.profileName ?? '',
      modelId: images[0]?.modelId ?? '',
    })
    setOpenProject(workspace, response.project)
    showToast(workspace, 'success', '本机图片已生成并保存到本地。')
  } catch (error) {
    showError(workspace, error, '本机图片已生成，但项目状态同步失败：')
  }
  updateConversation(workspace, project.id, NO_PENDING_MESSAGES)
}

function isReported(
  { store }: Workspace,
  project: Project,
  items: readonly LocalGeneration[],
): boolean {
  return store.getState().reportedGenerations.includes(reportKey(project, items))
}

function reportKey(project: Project, items: readonly LocalGeneration[]): string {
  return `${project.id}:${items.length}`
}
