/*
 * Keeps the chosen image count in the store in step with the one saved on the project. Moving the
 * slider changes the store alone; a committed choice is clamped, stored and then patched to the
 * service. A choice made while a save is pending sends nothing itself: the pending save looks for
 * it after its response and sends it as a follow-up.
 */
import type { ImageCount } from '../../../api/records/image-spec'
import { patchImageCount } from '../../../api/workspace-api'
import { clampImageCount } from '../../image-spec/clamp-image-values'
import { isRequestPending } from '../selectors/activity'
import { isImageCountEditable, maximumImageCount } from '../selectors/image-spec'
import { imageCountState } from '../state/image-spec-state'
import type { Workspace } from '../state/workspace'
import { setOpenProject } from '../updates/query-cache'
import { showError } from '../updates/toasts'
import { trackChoice } from '../updates/track-choice'
import { trackRequest } from '../updates/track-request'

/** Called while the slider moves; sends nothing. */
export function changeImageCount({ store }: Workspace, count: number): void {
  const state = store.getState()
  if (!isImageCountEditable(state)) return
  store.setState(imageCountState(clampImageCount(count, 1, maximumImageCount(state))))
}

export function toggleAutoImageCount(workspace: Workspace, checked: boolean): void {
  commitImageCount(workspace, checked ? 'auto' : workspace.store.getState().lastManualCount)
}

export function commitImageCount(workspace: Workspace, requested: ImageCount): void {
  const state = workspace.store.getState()
  if (!isImageCountEditable(state)) return
  const count =
    requested === 'auto' ? requested : clampImageCount(requested, 1, maximumImageCount(state))
  workspace.store.setState(imageCountState(count))
  const { project } = state.runtime
  // Picking the project's own count returns here even while another save is pending. With 3 saved
  // and 5 on its way, picking 3 sends nothing now; the pending save finds it afterwards and sends
  // it.
  if (!project || project.target_image_count === count) return
  if (!isRequestPending(state, 'patchImageCount')) void saveImageCount(workspace, project.id, count)
}

async function saveImageCount(
  workspace: Workspace,
  projectId: string,
  count: ImageCount,
): Promise<void> {
  const { store } = workspace
  const latestCount = trackChoice(workspace, projectId, count, (state) => state.imageCount)
  let latest = count
  await trackRequest(workspace, 'patchImageCount', projectId, async () => {
    try {
      const { project } = await patchImageCount(projectId, count)
      // Read before the response's project is published, so the check for a later pick does not
      // depend on what that update does to the store.
      latest = latestCount()
      setOpenProject(workspace, project)
    } catch (error) {
      // The stored count replaces a later choice too.
      latestCount()
      const { project } = store.getState().runtime
      if (project?.id === projectId) store.setState(imageCountState(project.target_image_count))
      showError(workspace, error)
    }
  })
  // The user may have picked another value while the request was pending, and left the project.
  if (latest === count) return
  // Going through commitImageCount repeats the editable check and the clamping, which read the
  // open project's state. For a project that was left, the value is sent as it is.
  if (workspace.isOpen(projectId)) commitImageCount(workspace, latest)
  else await saveImageCount(workspace, projectId, latest)
}
