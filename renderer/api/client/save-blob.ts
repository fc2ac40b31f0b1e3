import { getDesktopBridge } from './desktop-bridge'
import { downloadUrl } from './download-url'

/** The browser reads the blob as soon as the download starts. */
const URL_LIFETIME_MS = 60_000

/** Saves the blob to the Downloads folder. Rejects if the file could not be written. */
export async function saveBlob(blob: Blob, fileName: string): Promise<void> {
  const url = URL.createObjectURL(blob)
  setTimeout(() => URL.revokeObjectURL(url), URL_LIFETIME_MS)
  const saved = waitForDownload(url)
  downloadUrl(url, fileName)
  if (!(await saved)) throw new Error('文件保存失败，请检查下载文件夹和磁盘空间后重试。')
}

/**
 * Resolves true at once without a host that reports downloads: the browser shows them itself.
 * There is no time limit: if the Downloads folder is read-only, the browser asks where to save.
 */
function waitForDownload(url: string): Promise<boolean> {
  const subscribe = getDesktopBridge()?.assets?.onDownloadFinished
  if (!subscribe) return Promise.resolve(true)
  return new Promise((resolve) => {
    const unsubscribe = subscribe((download) => {
      if (download.url !== url) return
      unsubscribe()
      resolve(download.saved)
    })
  })
}
