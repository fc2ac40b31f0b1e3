/*
 * Keeps the user's prompt drafts beside the prompts stored in the project, and saves them. A draft
 * counts as edited while its trimmed text differs from the stored one, and only edited drafts
 * outlive a change of the project. promptEditBase remembers the manifest hash that the edits began
 * with, and savePlanPrompts sends it along. The first edit sets it, a manifest change made by the
 * page moves it, and it goes once no edit is left.
 */
import type { DesignDirection } from '../../api/records/design-direction'
import type { ImagePlan } from '../../api/records/image-plan'
import type { Project } from '../../api/records/project'
import { patchPlanPrompts } from '../../api/workspace-api'
import { promptKey } from '../directions/prompt-key'
import { acceptProject, refetchRuntime } from './answers'
import { changeManifest } from './change-manifest'
import { showFailure, showNotice } from './notices'
import { initialPromptDrafts, storedPrompts } from './plan-prompts'
import { whileUnderWay } from './requests'
import { isRetired } from './select-project'
import type { Workspace } from './workspace'
import type { WorkspaceState } from './workspace-state'

/** Drafts follow the project, except for those that the user has edited. */
export function promptsFollowing(
  { followedProject, promptDrafts, promptEditBase }: WorkspaceState,
  project: Project,
): Pick<WorkspaceState, 'promptDrafts' | 'promptEditBase'> {
  // Two passes. The first drops drafts that merely repeat the project followed so far, the second
  // those that the new project now stores itself. With "A" stored and "B" arriving, a draft "A"
  // becomes "B", while a draft "C" stays "C".
  const before = editedDrafts(promptDrafts, followedProject)
  const edited = editedDrafts(before, project)
  return {
    promptDrafts: { ...initialPromptDrafts(project), ...edited },
    promptEditBase: Object.keys(edited).length > 0 ? promptEditBase : undefined,
  }
}

function editedDrafts(
  drafts: WorkspaceState['promptDrafts'],
  project: Project | undefined,
): Record<string, string> {
  // A draft whose key the project doesn't have is compared with undefined and so counts as edited.
  const stored = initialPromptDrafts(project)
  return Object.fromEntries(
    Object.entries(drafts).filter(([key, text]) => text.trim() !== stored[key]?.trim()),
  )
}

export function editPlanPrompt(
  { store }: Workspace,
  directionId: string,
  plan: ImagePlan,
  position: number,
  text: string,
): void {
  const { runtime, promptEditBase, promptDrafts } = store.getState()
  const manifestSha = runtime.project?.generation_manifest?.sha256
  // Only the first edit sets the base; later ones keep it, even if the runtime has a newer
  // manifest by then. The hash sits in an object so that a base without a manifest still differs
  // from no base.
  store.setState({
    promptEditBase: promptEditBase ?? { manifestSha },
    promptDrafts: { ...promptDrafts, [promptKey(directionId, plan, position)]: text },
  })
}

/** The saved prompts are the project's again; what else the user has edited stays. */
export function settlePrompts(
  { store }: Workspace,
  project: Project,
  savedKeys: readonly string[],
): void {
  const { projectId, promptDrafts } = store.getState()
  // An answer for a project that is no longer shown must not touch the drafts of the one that is.
  if (project.id !== projectId) return
  const stored = initialPromptDrafts(project)
  // The saved keys take the stored text first, so they no longer differ from it. With a and b
  // edited and a saved, only b is laid over the project's prompts.
  const saved = Object.fromEntries(savedKeys.map((key) => [key, stored[key] ?? '']))
  const edited = editedDrafts({ ...promptDrafts, ...saved }, project)
  const manifestSha = project.generation_manifest?.sha256
  // Edits that remain are based on the new manifest from here on, as this page made it.
  store.setState({
    promptDrafts: { ...stored, ...edited },
    promptEditBase: Object.keys(edited).length > 0 ? { manifestSha } : undefined,
  })
}

/** The page itself changed the manifest, so what the user is editing is not outdated. */
export function moveEditBase({ store }: Workspace, before: Project, after: Project): void {
  const { promptEditBase, projectId } = store.getState()
  if (projectId !== after.id || !promptEditBase) return
  // Moves only an edit that began with the manifest just replaced. One that was outdated before
  // keeps its old hash.
  if (promptEditBase.manifestSha !== before.generation_manifest?.sha256) return
  store.setState({ promptEditBase: { manifestSha: after.generation_manifest?.sha256 } })
}

export async function savePlanPrompts(
  workspace: Workspace,
  direction: DesignDirection,
): Promise<void> {
  const state = workspace.store.getState()
  const { project } = state.runtime
  const plans = direction.image_plans ?? []
  if (!project || isRetired(state) || plans.length === 0) return

  // Every prompt of the direction is sent, not just the edited ones; where no draft exists, the
  // stored text goes along.
  const prompts = storedPrompts(direction).map(({ key, number, prompt }) => ({
    index: number,
    image_prompt: (state.promptDrafts[key] ?? prompt).trim(),
  }))
  if (prompts.some(({ image_prompt }) => image_prompt === '')) {
    showNotice(workspace, 'error', '图生图提示词不能为空。')
    return
  }
  // The fallback for a base that has been dropped, or was never set, by the time the request is
  // made.
  const base = state.promptEditBase ?? { manifestSha: project.generation_manifest?.sha256 }
  await whileUnderWay(workspace, 'savePlanPrompts', project.id, async () => {
    try {
      // The request is built in a callback, so that the hash is read when changeManifest calls it
      // and not when saving began.
      const answer = await changeManifest(workspace, () => {
        // A change of size that was still under way has moved it.
        const { manifestSha } = workspace.store.getState().promptEditBase ?? base
        return patchPlanPrompts(project.id, direction.id, prompts, manifestSha)
      })
      acceptProject(workspace, answer.project)
      settlePrompts(
        workspace,
        answer.project,
        storedPrompts(direction).map(({ key }) => key),
      )
      showNotice(workspace, 'success', '提示词已保存。')
    } catch (error) {
      showFailure(workspace, error)
      // Awaited, because the hash taken below has to come from the refreshed runtime.
      await refetchRuntime(workspace, project.id)
      // An outdated edit is refused once. The user has read why, so the next try may go through.
      const { projectId, promptEditBase, runtime } = workspace.store.getState()
      if (promptEditBase && projectId === project.id) {
        const manifestSha = runtime.project?.generation_manifest?.sha256
        workspace.store.setState({ promptEditBase: { manifestSha } })
      }
    }
  })
}
