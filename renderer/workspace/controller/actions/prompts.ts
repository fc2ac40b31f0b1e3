/*
 * Keeps edited plan prompts as drafts in the store and saves a direction's prompts to the service.
 * Along with the drafts the store holds the manifest hash that the edits are based on, which is
 * sent with a save so that a conflict can be detected. Saves go through the manifest write queue,
 * in turn with size changes.
 */
import type { DesignDirection } from '../../../api/records/design-direction'
import type { ImagePlan } from '../../../api/records/image-plan'
import { patchPlanPrompts } from '../../../api/workspace-api'
import { promptKey } from '../../directions/prompt-key'
import { isRetired } from '../selectors/project'
import { storedPrompts } from '../selectors/prompts'
import type { Workspace } from '../state/workspace'
import { enqueueManifestWrite } from '../updates/enqueue-manifest-write'
import { markPromptsSaved } from '../updates/prompt-drafts'
import { promptEditBase } from '../updates/prompt-edit-base'
import { refetchRuntime, setOpenProject } from '../updates/query-cache'
import { showError, showToast } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'

export function editPlanPrompt(
  { store }: Workspace,
  directionId: string,
  plan: ImagePlan,
  position: number,
  text: string,
): void {
  const { runtime, promptEditBase, promptDrafts } = store.getState()
  const manifestSha = runtime.project?.generation_manifest?.sha256
  // An existing base is kept: if it holds hash A, an edit made under hash B leaves it at A. The
  // object wrapper lets edits made without a manifest have a base too, with an undefined hash.
  store.setState({
    promptEditBase: promptEditBase ?? { manifestSha },
    promptDrafts: { ...promptDrafts, [promptKey(directionId, plan, position)]: text },
  })
}

export async function savePlanPrompts(
  workspace: Workspace,
  direction: DesignDirection,
): Promise<void> {
  const state = workspace.store.getState()
  const { project } = state.runtime
  const plans = direction.image_plans ?? []
  if (!project || isRetired(state) || plans.length === 0) return

  // Every prompt of the direction is sent, edited or not. A draft that was cleared is "" and not
  // nullish, so it does not fall back to the stored prompt and is rejected below.
  const prompts = storedPrompts(direction).map(({ key, number, prompt }) => ({
    index: number,
    image_prompt: (state.promptDrafts[key] ?? prompt).trim(),
  }))
  if (prompts.some(({ image_prompt }) => image_prompt === '')) {
    showToast(workspace, 'error', '图生图提示词不能为空。')
    return
  }
  // Without a recorded base, the hash at the time of the save is used.
  const base = state.promptEditBase ?? { manifestSha: project.generation_manifest?.sha256 }
  await trackRequest(workspace, 'savePlanPrompts', project.id, async () => {
    try {
      const response = await enqueueManifestWrite(workspace, () => {
        // The hash is read inside the queue: an earlier size change may have rebased the edits.
        const { manifestSha } = promptEditBase(workspace, project.id) ?? base
        return patchPlanPrompts(project.id, direction.id, prompts, manifestSha)
      })
      setOpenProject(workspace, response.project)
      markPromptsSaved(
        workspace,
        response.project,
        storedPrompts(direction).map(({ key }) => key),
      )
      showToast(workspace, 'success', '提示词已保存。')
    } catch (error) {
      showError(workspace, error)
      // Awaited because the hash read below has to come from the refetched project.
      await refetchRuntime(workspace, project.id)
      // A conflicting edit is rejected only once: the user has seen why, so let a retry through.
      const { projectId, promptEditBase, runtime } = workspace.store.getState()
      // Another project may have been opened during the wait, and its edit base must not be
      // overwritten.
      if (promptEditBase && projectId === project.id) {
        const manifestSha = runtime.project?.generation_manifest?.sha256
        workspace.store.setState({ promptEditBase: { manifestSha } })
      }
    }
  })
}
