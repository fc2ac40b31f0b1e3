/*
 * Saves artworks through the desktop client and reports the outcome as a notice. Images come from
 * two sources, the service and this computer, and each is saved by its own call. Failures are
 * caught here and shown, so callers get no rejection.
 */
import type { SaveAllImagesItem } from '../../../contract/assets'
import { getDesktopBridge } from '../../api/client/desktop-bridge'
import { desktopClient } from '../../api/client/desktop-client'
import { showFailure, showNotice } from './notices'
import { whileUnderWay } from './requests'
import { isUnderWay } from './select-activity'
import type { Workspace } from './workspace'
import type { WorkspaceState } from './workspace-state'

export async function downloadAllArtworks(workspace: Workspace): Promise<void> {
  const state = workspace.store.getState()
  // A second click while a download runs would save the same images again.
  if (isUnderWay(state, 'downloadAllArtworks')) return
  const items = savableImages(state)
  await whileUnderWay(workspace, 'downloadAllArtworks', state.projectId, async () => {
    try {
      // A falsy answer means that nothing is to be announced, so it ends without a notice.
      if (!(await desktopClient.images.saveAllImages(items))) return
      const text = getDesktopBridge()
        ? `已保存 ${items.length} 张作品。`
        : `已将 ${items.length} 张作品保存到下载文件夹。`
      showNotice(workspace, 'success', text)
    } catch (error) {
      showFailure(workspace, error)
    }
  })
}

/** Those of the service only once they are settled. */
function savableImages({ runtime, localImages }: WorkspaceState): SaveAllImagesItem[] {
  // A project that is not loaded counts as having no variants. With three variants, two of them
  // settled, and one local image, three items are saved and the message says 3.
  const settled = (runtime.project?.variants ?? []).filter(
    (variant) => variant.settlement_status === 'settled',
  )
  return [
    ...settled.map(({ id }) => ({ id, kind: 'remote' as const })),
    ...localImages.map(({ id }) => ({ id, kind: 'local' as const })),
  ]
}

export async function saveArtwork(workspace: Workspace, id: string): Promise<void> {
  // The id alone does not show its source, so it is looked up among the local images; one not
  // found there is treated as the service's.
  const isLocal = workspace.store.getState().localImages.some((image) => image.id === id)
  try {
    if (isLocal) await desktopClient.images.saveLocalImageAs(id)
    else if (await desktopClient.images.saveRemoteImageAs(id)) {
      showNotice(workspace, 'success', '候选图已保存。')
    }
  } catch (error) {
    showFailure(workspace, error)
  }
}

export async function revealLocalImage(workspace: Workspace, id: string): Promise<void> {
  try {
    const found = await desktopClient.images.revealLocalImage(id)
    // A missing image is an ordinary answer rather than an exception, so it needs its own message.
    if (found) showNotice(workspace, 'success', '已打开图片所在位置。')
    else showNotice(workspace, 'error', '没有找到这张本机图片。')
  } catch (error) {
    showFailure(workspace, error)
  }
}
