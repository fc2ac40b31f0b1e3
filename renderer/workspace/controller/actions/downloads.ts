/*
 * Saves a project's images to disk, all together or one by one, and opens the place where a local
 * image is stored. The work is done by `desktopClient.images`, which has separate calls for local
 * and remote images. Results are reported as toasts, and errors from the client are caught here,
 * so callers don't have to handle them.
 */
import type { SaveAllImagesItem } from '../../../../contract/assets'
import { getDesktopBridge } from '../../../api/client/desktop-bridge'
import { desktopClient } from '../../../api/client/desktop-client'
import { isPastRetention } from '../../delivery/is-past-retention'
import { isRequestPending } from '../selectors/activity'
import { settledVariants } from '../selectors/project'
import type { Workspace } from '../state/workspace'
import type { WorkspaceState } from '../state/workspace-state'
import { showError, showToast } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'

export async function downloadAllArtworks(workspace: Workspace): Promise<void> {
  const state = workspace.store.getState()
  if (isRequestPending(state, 'downloadAllArtworks')) return
  const items = savableImages(state)
  await trackRequest(workspace, 'downloadAllArtworks', state.projectId, async () => {
    try {
      // A falsy result ends the action quietly, with neither a success nor an error toast.
      if (!(await desktopClient.images.saveAllImages(items))) return
      const text = getDesktopBridge()
        ? `已保存 ${items.length} 张作品。`
        : `已将 ${items.length} 张作品保存到下载文件夹。`
      showToast(workspace, 'success', text)
    } catch (error) {
      showError(workspace, error)
    }
  })
}

/** Server variants can be downloaded only once they are settled. */
function savableImages(state: WorkspaceState): SaveAllImagesItem[] {
  const settled = settledVariants(state)
  // Splits the settled variants by age. With a and c still valid, b expired and a local image x,
  // the list becomes a, c, x, b.
  const remoteItems = (isExpired: boolean) =>
    settled
      .filter(({ created_at }) => isPastRetention(created_at) === isExpired)
      .map(({ id }) => ({ id, kind: 'remote' as const }))
  return [
    ...remoteItems(false),
    ...state.localImages.map(({ id }) => ({ id, kind: 'local' as const })),
    // The host stops at the first image that fails, so an expired one must not precede the others.
    ...remoteItems(true),
  ]
}

export async function saveArtwork(workspace: Workspace, id: string): Promise<void> {
  // An id that isn't among the local images is taken for a remote one.
  const isLocal = workspace.store.getState().localImages.some((image) => image.id === id)
  try {
    const { saveLocalImageAs, saveRemoteImageAs } = desktopClient.images
    const saved = await (isLocal ? saveLocalImageAs(id) : saveRemoteImageAs(id))
    if (saved) showToast(workspace, 'success', isLocal ? '图片已保存。' : '候选图已保存。')
  } catch (error) {
    showError(workspace, error)
  }
}

export async function revealLocalImage(workspace: Workspace, id: string): Promise<void> {
  try {
    // A falsy result means that the image wasn't found, which gets its own message. A thrown error
    // is shown by the catch block instead.
    const found = await desktopClient.images.revealLocalImage(id)
    if (found) showToast(workspace, 'success', '已打开图片所在位置。')
    else showToast(workspace, 'error', '没有找到这张本机图片。')
  } catch (error) {
    showError(workspace, error)
  }
}
