import { getDesktopBridge } from './desktop-bridge'
import { downloadUrl } from './download-url'

const MAX_DOWNLOAD_MS = 60_000

/** Saves the blob to the Downloads folder. Rejects if the file could not be written. */
export async function saveBlob(blob: Blob, fileName: string): Promise<void> {
  const url = URL.createObjectURL(blob)
  setTimeout(() => URL.revokeObjectURL(url), MAX_DOWNLOAD_MS)
  const saved = waitForDownload(url)
  downloadUrl(url, fileName)
  if (!(await saved)) throw new Error('文件保存失败，请检查下载文件夹和磁盘空间后重试。')
}

/** Resolves true at once without a host that reports downloads: the browser shows them itself. */
function waitForDownload(url: string): Promise<boolean> {
  const subscribe = getDesktopBridge()?.assets?.onDownloadFinished
  if (!subscribe) return Promise.resolve(true)
  return new Promise((resolve) => {
    const finish = (saved: boolean) => {
      clearTimeout(timer)
      unsubscribe()
      resolve(saved)
    }
    const timer = setTimeout(() => finish(false), MAX_DOWNLOAD_MS)
    const unsubscribe = subscribe((download) => {
      if (download.url === url) finish(download.saved)
    })
  })
}
