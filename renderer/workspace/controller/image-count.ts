/*
 * Keeps the number of images that the user picks, a number or 'auto', and sends it to the project.
 * The slider changes only the store, while a toggle or a commit ends in commitImageCount, which
 * also saves where the project has another value. A choice made during a save stays in the store,
 * and saveImageCount commits it once its own request is over.
 */
import type { ImageCount } from '../../api/records/image-spec'
import { patchImageCount } from '../../api/workspace-api'
import { clampImageCount } from '../image-spec/clamp-whole-number'
import { acceptProject } from './answers'
import { showFailure } from './notices'
import { whileUnderWay } from './requests'
import { isUnderWay } from './select-activity'
import { isImageCountEditable, maximumImageCount } from './select-image-spec'
import type { Workspace } from './workspace'
import type { WorkspaceState } from './workspace-state'

type ShownImageCount = Pick<WorkspaceState, 'imageCount'> &
  Partial<Pick<WorkspaceState, 'lastManualCount'>>

export function shownImageCount(count: ImageCount): ShownImageCount {
  // 'auto' leaves lastManualCount out of the update, so the last number survives. After 6 and then
  // 'auto', switching auto off commits 6 again.
  return count === 'auto' ? { imageCount: count } : { imageCount: count, lastManualCount: count }
}

/** While the slider moves; nothing is sent yet. */
export function changeImageCount({ store }: Workspace, count: number): void {
  const state = store.getState()
  if (!isImageCountEditable(state)) return
  store.setState(shownImageCount(clampImageCount(count, 1, maximumImageCount(state))))
}

export function toggleAutoImageCount(workspace: Workspace, checked: boolean): void {
  commitImageCount(workspace, checked ? 'auto' : workspace.store.getState().lastManualCount)
}

export function commitImageCount(workspace: Workspace, wanted: ImageCount): void {
  const state = workspace.store.getState()
  if (!isImageCountEditable(state)) return
  // Applies to the remembered number too, since the maximum may have changed after it was picked.
  const count = wanted === 'auto' ? wanted : clampImageCount(wanted, 1, maximumImageCount(state))
  workspace.store.setState(shownImageCount(count))
  const { project } = state.runtime
  if (!project || project.target_image_count === count) return
  if (!isUnderWay(state, 'patchImageCount')) void saveImageCount(workspace, project.id, count)
}

async function saveImageCount(
  workspace: Workspace,
  projectId: string,
  count: ImageCount,
): Promise<void> {
  const { store } = workspace
  // Starts equal to count, so that a failed save leads to no further commit: only success reads
  // the store again.
  let chosen = count
  await whileUnderWay(workspace, 'patchImageCount', projectId, async () => {
    try {
      const { project } = await patchImageCount(projectId, count)
      // Read before the answered project is accepted, to catch the user's choice as it stands.
      // With 4 sent and 6 picked meanwhile, chosen becomes 6.
      chosen = store.getState().imageCount
      acceptProject(workspace, project)
    } catch (error) {
      const { project } = store.getState().runtime
      // Puts the project's own count back, but only while that project is still the one shown.
      if (project?.id === projectId) store.setState(shownImageCount(project.target_image_count))
      showFailure(workspace, error)
    }
  })
  // The user may have gone on choosing meanwhile.
  if (chosen !== count && store.getState().projectId === projectId) {
    // Has to come after whileUnderWay: within it, commitImageCount would find patchImageCount
    // under way and send nothing.
    commitImageCount(workspace, chosen)
  }
}
