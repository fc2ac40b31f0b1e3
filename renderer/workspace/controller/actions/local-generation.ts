/*
 * Submits image generation to the user's own model through the desktop host. The count is settled
 * first, then fresh project assets are fetched, and the request is built from the project's saved
 * prompts and sent as a job. Whatever goes wrong on that path ends as a message in the project's
 * conversation, so the submission resolves either way and callers learn of a failure from the
 * state.
 */
import type { LocalImageRequest } from '../../../../contract/local-images'
import { desktopClient } from '../../../api/client/desktop-client'
import { errorMessageText } from '../../../api/client/error-message-text'
import { LOCAL_SUBMISSION_KEY, localImagesKey, localJobsKey } from '../../../api/queries/query-keys'
import type { ImageSpec } from '../../../api/records/image-spec'
import type { Project } from '../../../api/records/project'
import { isDirectDirection, isUnifiedProposalDirection } from '../../../api/records/read-image-plan'
import { clampImageCount } from '../../image-spec/clamp-image-values'
import { projectImageCount } from '../../image-spec/project-image-count'
import { maximumImageCount } from '../selectors/image-spec'
import type { Workspace } from '../state/workspace'
import type { WorkspaceState } from '../state/workspace-state'
import {
  addErrorMessage,
  clearErrorMessages,
  NO_PENDING_MESSAGES,
  updateConversation,
} from '../updates/conversation'
import { fetchFreshProjectAssets } from '../updates/project-queries'
import { showToast } from '../updates/toasts'
import {
  localGenerationPrompts,
  localModelFields,
  pageAssets,
  selectedDirection,
} from './local-request'

/** Submits the job to the host's queue, which runs it even if the page is closed. */
export async function submitLocalGeneration(
  workspace: Workspace,
  project: Project,
  spec: ImageSpec,
): Promise<void> {
  const { store, queryClient } = workspace
  // The mutation is in the shared cache, so that a page opened meanwhile sees it as pending.
  const submission = queryClient.getMutationCache().build(queryClient, {
    mutationKey: LOCAL_SUBMISSION_KEY,
    networkMode: 'always',
    // The parameter is unused here, but it makes `projectId` part of the mutation's variables,
    // where readers of the mutation cache can tell which project is being submitted.
    async mutationFn(_: { projectId: string }) {
      // The count is checked before the assets are fetched, so a project that cannot be generated
      // fails early. The state is read again after the fetch, so the request uses the model
      // selected by then.
      const count = resolveImageCount(store.getState(), project)
      const projectAssets = await fetchFreshProjectAssets(workspace, project.id)
      const request = generationRequest(store.getState(), project, spec, count)
      return desktopClient.images.submitJob({ ...request, projectAssets }, 'generation')
    },
  })
  try {
    await submission.execute({ projectId: project.id })
    void queryClient.invalidateQueries({ queryKey: localImagesKey(project.id) })
    // Wait for the job card, which replaces the waiting row.
    await queryClient.invalidateQueries({ queryKey: localJobsKey(project.id) })
    updateConversation(workspace, project.id, NO_PENDING_MESSAGES)
    clearErrorMessages(workspace, project.id)
  } catch (error) {
    const text = `本机图片模型调用失败：${errorMessageText(error)}`
    updateConversation(workspace, project.id, NO_PENDING_MESSAGES)
    addErrorMessage(workspace, project.id, text)
    // The message lands in the conversation of the submitted project, which the user may have
    // left; the toast tells them on the page they are on.
    if (store.getState().projectId !== project.id) showToast(workspace, 'error', text)
  }
}

function resolveImageCount(state: WorkspaceState, project: Project): number {
  const direction = selectedDirection(project)
  if (direction && isUnifiedProposalDirection(direction) && !project.generation_manifest?.sha256) {
    throw new Error('当前方案缺少生图清单，请刷新项目后重试。')
  }
  // "Auto" stays open only if neither the user, the project nor an earlier resolution gives a
  // number. With a resolved count of 4, for example, a direct direction passes and
  // `projectImageCount` decides below.
  const isCountUnresolved =
    state.imageCount === 'auto' &&
    project.target_image_count === 'auto' &&
    !project.resolved_target_image_count
  if (isCountUnresolved && direction && isDirectDirection(direction)) {
    throw new Error('智能组图直达由服务器生图模型决定张数，请使用默认模型生成。')
  }
  const count =
    state.imageCount === 'auto'
      ? projectImageCount(project)
      : clampImageCount(state.imageCount, 1, maximumImageCount(state))
  // Checked with the final count, because the prompts are selected by it.
  if (localGenerationPrompts(project, count).length === 0) {
    throw new Error('需要先由服务器生成并确认图片提示词。')
  }
  return count
}

/** Requests the project's images from its saved prompts, without the project's assets. */
export function generationRequest(
  { modelChoice, apiBaseUrl }: WorkspaceState,
  project: Project,
  spec: ImageSpec,
  count = projectImageCount(project),
): LocalImageRequest {
  // Prompts and sizes below are mapped from this one list, so the entries at the same index belong
  // to the same image.
  const prompts = localGenerationPrompts(project, count)
  const manifest = project.generation_manifest
  const firstPlan = selectedDirection(project)?.image_plans?.[0]
  return {
    ...localModelFields(modelChoice, spec),
    projectId: project.id,
    imagePlanAssets: manifest?.pages.map((page) => pageAssets(page, apiBaseUrl)),
    workflowManifestSha256: manifest?.sha256,
    prompts: prompts.map(({ prompt }) => prompt),
    imagePlanSizes: prompts.map(({ size }) => size),
    targetImageCount: count,
    regenerationMode: firstPlan?.generation_mode === 'direct_batch' ? 'direct_batch' : 'single',
  }
}
