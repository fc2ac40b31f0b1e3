/*
 * Makes the image of one plan again from the prompt in the request, on the service or on the host.
 * regeneratePlanPrompt first saves the specification, then marks the conversation as pending and
 * calls one of the two paths. The service gets prompt and manifest hash in one order, while the
 * local path saves the prompt itself, builds a request for the host and waits for the images. A
 * failure in either path marks the regeneration as failed and is shown there, so it doesn't come
 * back to the caller.
 */
import type { LocalImageRequest, RegenerationMode } from '../../../contract/local-images'
import { desktopClient } from '../../api/client/desktop-client'
import { errorMessageText } from '../../api/client/error-message-text'
import { prefixedUniqueId } from '../../api/prefixed-unique-id'
import { localImagesKey } from '../../api/queries/query-keys'
import type { GenerationMode } from '../../api/records/image-plan'
import type { ImageSpec } from '../../api/records/image-spec'
import type { Project } from '../../api/records/project'
import type { ProjectAsset } from '../../api/records/project-asset'
import { patchPlanPrompts, postPlanRegeneration } from '../../api/workspace-api'
import { SERVER_MODEL } from '../composer/model-choice'
import type { PlanPromptRequest } from '../directions/direction-view'
import { projectImageCount } from '../image-spec/project-image-count'
import { acceptProject, acceptRuntime } from './answers'
import { addErrorMessage, changeConversation } from './conversation-rows'
import { localModelFields, manifestPage, pageAssets, planImageSize } from './local-request'
import { showNotice } from './notices'
import { readProjectAssets } from './project-queries'
import { settlePrompts } from './prompts'
import { whileUnderWay } from './requests'
import { isUnderWay } from './select-activity'
import { maximumImageCount } from './select-image-spec'
import { isRetired, localConversation } from './select-project'
import { showServerFailure } from './server-failure'
import { commitImageSpec, saveImageSpec } from './specification'
import type { Workspace } from './workspace'
import type { WorkspaceState } from './workspace-state'

/**
 * Joins the user's request with the project and specification settled for it, so that both paths
 * start from the same values.
 */
interface Regeneration extends PlanPromptRequest {
  readonly project: Project
  readonly spec: ImageSpec
}

/** Makes one delivered image again from a changed prompt; what was delivered stays. */
export async function regeneratePlanPrompt(
  workspace: Workspace,
  request: PlanPromptRequest,
): Promise<void> {
  const state = workspace.store.getState()
  const { project: shown } = state.runtime
  if (!shown || isRetired(state) || isUnderWay(state, 'regeneratePlanPrompt')) return
  await whileUnderWay(workspace, 'regeneratePlanPrompt', shown.id, async () => {
    const spec = commitImageSpec(workspace, false)
    // Saving can give the project a new manifest, so the answered project goes on and not the
    // shown one. A project without a manifest skips the save.
    const project = shown.generation_manifest
      ? await saveImageSpec(workspace, shown.id, spec)
      : shown
    const { projectId, modelChoice } = workspace.store.getState()
    // Stops after a failed save, and also when the user has gone to another project meanwhile:
    // nothing has been ordered yet.
    if (!project || projectId !== project.id) return

    const onServer = modelChoice === SERVER_MODEL
    const id = prefixedUniqueId('prompt-regeneration')
    // The key marks the prompt that is busy and the marker the run as a whole. They end
    // separately: the key goes when this call ends, while the marker can outlast it.
    changeConversation(workspace, project.id, {
      promptRegenerationPendingKey: request.promptKey,
      regenerationMarker: { id, status: 'pending' },
    })
    const regeneration = { ...request, project, spec }
    // Both paths catch their own errors, so the pending key below is cleared after a failure too.
    if (onServer) await regeneratePlanOnServer(workspace, regeneration)
    else await regeneratePlanLocally(workspace, regeneration)
    changeConversation(workspace, project.id, { promptRegenerationPendingKey: undefined })
  })
}

async function regeneratePlanOnServer(
  workspace: Workspace,
  { project, spec, ...request }: Regeneration,
): Promise<void> {
  changeConversation(workspace, project.id, { insufficientCredits: false })
  try {
    // An answer means that the job was accepted, not that the image exists. That is why the marker
    // stays pending here, unlike in the local path.
    const runtime = await postPlanRegeneration({
      projectId: project.id,
      directionId: request.directionId,
      planIndex: request.planIndex,
      imagePrompt: request.imagePrompt,
      manifestSha256: project.generation_manifest?.sha256,
      spec,
    })
    // The draft stays until the job has saved it with the project: the job may fail before.
    acceptRuntime(workspace, runtime)
    // Only after the order was accepted; a refused one leaves the prompt open for another try.
    lockPrompt(workspace, request.promptKey)
  } catch (error) {
    markFailed(workspace, project.id)
    showServerFailure(workspace, project.id, error, '图片重新生成失败：')
  }
}

async function regeneratePlanLocally(
  workspace: Workspace,
  regeneration: Regeneration,
): Promise<void> {
  const { project, directionId, planIndex, imagePrompt, promptKey } = regeneration
  try {
    const prompts = [{ index: planIndex, image_prompt: imagePrompt }]
    const manifestSha = project.generation_manifest?.sha256
    // Has to come before the host is called: regenerationRequest reads prompt and hash from the
    // project that this answers with.
    const answer = await patchPlanPrompts(project.id, directionId, prompts, manifestSha)
    // The prompt is saved, whatever the model makes of it.
    acceptProject(workspace, answer.project)
    // Names just this prompt, so that drafts edited elsewhere in the project stay.
    settlePrompts(workspace, answer.project, [promptKey])

    const assets = await readProjectAssets(workspace, project.id)
    // Takes the state as it is now and the project after the save. The project inside regeneration
    // still has the manifest from before it.
    const { items } = await desktopClient.images.generateLocal(
      regenerationRequest(workspace.store.getState(), regeneration, answer.project, assets),
    )
    changeConversation(workspace, project.id, { regenerationMarker: undefined })
    lockPrompt(workspace, promptKey)
    // More than one image can come back, depending on the generation mode; see imagesToMake.
    const text =
      items.length > 1
        ? `已在本机重新生成 ${items.length} 张组图。`
        : '图片已在本机按微调提示词重新生成。'
    showNotice(workspace, 'success', text)
  } catch (error) {
    markFailed(workspace, project.id)
    addErrorMessage(workspace, project.id, `本机图片重新生成失败：${errorMessageText(error)}`)
  }
  // Also after a failure: the host keeps what it had made by then.
  void workspace.queryClient.invalidateQueries({ queryKey: localImagesKey(project.id) })
}

function regenerationRequest(
  state: WorkspaceState,
  { project, spec, planIndex, imagePrompt, generationMode }: Regeneration,
  saved: Project,
  projectAssets: ProjectAsset[],
): LocalImageRequest {
  // Can be undefined. The prompt of the request then stands in, and no assets of a page are
  // passed.
  const page = manifestPage(saved, planIndex)
  // Prompts, sizes and page assets have one entry each, as a single plan is made. The page's
  // prompt comes first, and `||` also replaces an empty one. The time in the batch id keeps later
  // runs of the same plan apart.
  return {
    ...localModelFields(state.modelChoice, spec),
    projectId: project.id,
    projectAssets,
    imagePlanAssets: page && [pageAssets(page, state.apiBaseUrl)],
    workflowManifestSha256: saved.generation_manifest?.sha256,
    prompts: [page?.prompt || imagePrompt],
    imagePlanSizes: [planImageSize(saved, planIndex)],
    targetImageCount: imagesToMake(state, project, generationMode),
    kind: 'prompt_regeneration',
    // The host takes a mode that it doesn't know for "single".
    regenerationMode: generationMode as RegenerationMode,
    regenerationBatchId: `local-prompt-regeneration-${project.id}-${planIndex}-${Date.now()}`,
    planIndex,
  }
}

/**
 * Gives the project's full count for "direct_batch", the upper limit for "direct_auto_batch" and 1
 * for every other mode.
 */
function imagesToMake(state: WorkspaceState, project: Project, mode: GenerationMode): number {
  if (mode === 'direct_batch') return projectImageCount(project)
  if (mode !== 'direct_auto_batch') return 1
  // A missing limit falls back to the maximum of the state. A limit of 0 is kept by `??` and then
  // raised to 1.
  return Math.max(1, project.target_image_count_limit ?? maximumImageCount(state))
}

function markFailed(workspace: Workspace, projectId: string): void {
  const { regenerationMarker } = localConversation(workspace.store.getState(), projectId)
  // Changes the status alone and keeps the id of the run. Without a marker the value stays
  // undefined, so no failed run appears that was never started.
  changeConversation(workspace, projectId, {
    regenerationMarker: regenerationMarker && { ...regenerationMarker, status: 'failed' },
  })
}

function lockPrompt({ store }: Workspace, key: string): void {
  // Copies all keys but this one into a new object, so the record already in the store is not
  // altered. A key that isn't there does no harm.
  const { [key]: _, ...editablePromptKeys } = store.getState().editablePromptKeys
  store.setState({ editablePromptKeys })
}
