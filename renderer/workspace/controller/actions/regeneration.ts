/*
 * Regenerates the image of one plan from a given prompt, through the service or on this machine
 * depending on the model choice. The image spec is committed first and, if the project has a
 * manifest, saved, since the manifest hash goes with the later requests. The service path leaves
 * saving the prompt to the job; the local path saves it, then builds the host's request from the
 * saved project. A marker in the conversation follows the attempt: it starts as pending, turns to
 * failed on an error and is removed by a local success.
 */
import type { LocalImageRequest, RegenerationMode } from '../../../../contract/local-images'
import { desktopClient } from '../../../api/client/desktop-client'
import { errorMessageText } from '../../../api/client/error-message-text'
import { prefixedUniqueId } from '../../../api/prefixed-unique-id'
import { localImagesKey } from '../../../api/queries/query-keys'
import type { GenerationMode } from '../../../api/records/image-plan'
import type { ImageSpec } from '../../../api/records/image-spec'
import type { Project } from '../../../api/records/project'
import type { ProjectAsset } from '../../../api/records/project-asset'
import { patchPlanPrompts, postPlanRegeneration } from '../../../api/workspace-api'
import { SERVER_MODEL } from '../../composer/models/model-choice'
import type { PlanPromptRequest } from '../../directions/direction-view'
import { projectImageCount } from '../../image-spec/project-image-count'
import { isRequestPending } from '../selectors/activity'
import { maximumImageCount } from '../selectors/image-spec'
import { isRetired, localConversation } from '../selectors/project'
import type { Workspace } from '../state/workspace'
import type { WorkspaceState } from '../state/workspace-state'
import { addErrorMessage, clearErrorMessages, updateConversation } from '../updates/conversation'
import { fetchFreshProjectAssets } from '../updates/project-queries'
import { markPromptsSaved } from '../updates/prompt-drafts'
import { acceptRuntime, setOpenProject } from '../updates/query-cache'
import { showServerError } from '../updates/server-error'
import { showToast } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'
import { commitImageSpec, saveImageSpec } from './image-spec'
import { localModelFields, manifestPage, pageAssets, planImageSize } from './local-request'

/**
 * `project` is the project as returned from saving the spec, if it was saved, so that its manifest
 * hash includes that change.
 */
interface Regeneration extends PlanPromptRequest {
  readonly project: Project
  readonly spec: ImageSpec
}

/** Regenerates one delivered image from an edited prompt; the delivered image is kept. */
export async function regeneratePlanPrompt(
  workspace: Workspace,
  request: PlanPromptRequest,
): Promise<void> {
  const state = workspace.store.getState()
  const { project: openProject } = state.runtime
  if (!openProject || isRetired(state) || isRequestPending(state, 'regeneratePlanPrompt')) return
  await trackRequest(workspace, 'regeneratePlanPrompt', openProject.id, async () => {
    const spec = commitImageSpec(workspace, false)
    // Without a manifest there is no hash to bring up to date, so the open project is used as it
    // is.
    const project = openProject.generation_manifest
      ? await saveImageSpec(workspace, openProject.id, spec)
      : openProject
    // Read again after the wait: the user may have opened another project, which ends the attempt
    // here, or chosen another model, which then applies.
    const { projectId, modelChoice } = workspace.store.getState()
    if (!project || projectId !== project.id) return

    const onServer = modelChoice === SERVER_MODEL
    const id = prefixedUniqueId('prompt-regeneration')
    // The two fields end separately. The key is cleared as soon as the call below returns, whereas
    // the marker stays pending after the service accepts a job.
    updateConversation(workspace, project.id, {
      promptRegenerationPendingKey: request.promptKey,
      regenerationMarker: { id, status: 'pending' },
    })
    const regeneration = { ...request, project, spec }
    if (onServer) await regeneratePlanOnServer(workspace, regeneration)
    else await regeneratePlanLocally(workspace, regeneration)
    // Both paths catch their own request errors, so the key is cleared after a failure too.
    updateConversation(workspace, project.id, { promptRegenerationPendingKey: undefined })
  })
}

async function regeneratePlanOnServer(
  workspace: Workspace,
  { project, spec, ...request }: Regeneration,
): Promise<void> {
  updateConversation(workspace, project.id, { insufficientCredits: false })
  try {
    const runtime = await postPlanRegeneration({
      projectId: project.id,
      directionId: request.directionId,
      planIndex: request.planIndex,
      imagePrompt: request.imagePrompt,
      manifestSha256: project.generation_manifest?.sha256,
      spec,
    })
    // Keep the draft: the job saves the prompt later and may fail before it does.
    acceptRuntime(workspace, runtime)
    // Locked only once the job is accepted; after a rejection the prompt stays editable.
    lockPrompt(workspace, request.promptKey)
  } catch (error) {
    markFailed(workspace, project.id)
    showServerError(workspace, project.id, error, '图片重新生成失败：')
  }
}

/**
 * Saves the prompt, fetches the assets and generates, in that order. An error in any step skips
 * the rest and marks the attempt as failed, but a prompt that is already saved stays saved.
 */
async function regeneratePlanLocally(
  workspace: Workspace,
  regeneration: Regeneration,
): Promise<void> {
  const { project, directionId, planIndex, imagePrompt, promptKey } = regeneration
  try {
    const prompts = [{ index: planIndex, image_prompt: imagePrompt }]
    const manifestSha = project.generation_manifest?.sha256
    const response = await patchPlanPrompts(project.id, directionId, prompts, manifestSha)
    // The prompt is saved even if the generation fails.
    setOpenProject(workspace, response.project)
    markPromptsSaved(workspace, response.project, [promptKey])

    // The asset list is fetched anew because it is handed to the host as part of the request.
    const assets = await fetchFreshProjectAssets(workspace, project.id)
    const { items } = await desktopClient.images.generateLocal(
      regenerationRequest(workspace.store.getState(), regeneration, response.project, assets),
    )
    updateConversation(workspace, project.id, {
      regenerationMarker: undefined,
      insufficientCredits: false,
    })
    // Messages of earlier failures are cleared only now that an attempt has succeeded.
    clearErrorMessages(workspace, project.id)
    lockPrompt(workspace, promptKey)
    const text =
      items.length > 1
        ? `已在本机重新生成 ${items.length} 张组图。`
        : '图片已在本机按微调提示词重新生成。'
    showToast(workspace, 'success', text)
  } catch (error) {
    markFailed(workspace, project.id)
    addErrorMessage(workspace, project.id, `本机图片重新生成失败：${errorMessageText(error)}`)
  }
  // Refetch after a failure too: the host keeps the images it has already generated.
  void workspace.queryClient.invalidateQueries({ queryKey: localImagesKey(project.id) })
}

/**
 * `project` is the state before the prompt was saved and supplies the id and image count; `saved`
 * is the state after it and supplies the page, size and manifest hash.
 */
function regenerationRequest(
  state: WorkspaceState,
  { project, spec, planIndex, imagePrompt, generationMode }: Regeneration,
  saved: Project,
  projectAssets: ProjectAsset[],
): LocalImageRequest {
  // There may be no page for the plan. Then the reference assets are left undefined, the typed
  // prompt is sent and the size comes from the direction's plan.
  const page = manifestPage(saved, planIndex)
  return {
    ...localModelFields(state.modelChoice, spec),
    projectId: project.id,
    projectAssets,
    imagePlanAssets: page && [pageAssets(page, state.apiBaseUrl)],
    workflowManifestSha256: saved.generation_manifest?.sha256,
    prompts: [page?.prompt || imagePrompt],
    imagePlanSizes: [planImageSize(saved, planIndex)],
    targetImageCount: regenerationImageCount(state, project, generationMode),
    kind: 'prompt_regeneration',
    // The host treats an unknown mode as "single".
    regenerationMode: generationMode as RegenerationMode,
    regenerationBatchId: `local-prompt-regeneration-${project.id}-${planIndex}-${Date.now()}`,
    planIndex,
  }
}

function regenerationImageCount(
  state: WorkspaceState,
  project: Project,
  mode: GenerationMode,
): number {
  // A project count of 4 gives 4 images in `direct_batch`. In `direct_auto_batch` a limit of 6
  // gives 6, a limit of 0 is raised to 1, and a missing limit falls back to the workspace maximum.
  // Other modes give 1.
  if (mode === 'direct_batch') return projectImageCount(project)
  if (mode !== 'direct_auto_batch') return 1
  return Math.max(1, project.target_image_count_limit ?? maximumImageCount(state))
}

function markFailed(workspace: Workspace, projectId: string): void {
  // The marker keeps its id and changes only its status. If the conversation has no marker, none
  // is created.
  const { regenerationMarker } = localConversation(workspace.store.getState(), projectId)
  updateConversation(workspace, projectId, {
    regenerationMarker: regenerationMarker && { ...regenerationMarker, status: 'failed' },
  })
}

/**
 * Makes the prompt no longer editable by dropping its key. The rest is copied to a new object, so
 * the previous state is not mutated.
 */
function lockPrompt({ store }: Workspace, key: string): void {
  const { [key]: _, ...editablePromptKeys } = store.getState().editablePromptKeys
  store.setState({ editablePromptKeys })
}
