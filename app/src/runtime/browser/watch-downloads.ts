/*
 * Matches two DevTools events by guid, because the URL is read at the start and the outcome from
 * later progress.
 */
import type { DownloadResult } from '../../../../contract/downloads'
import type { DevtoolsSession } from './devtools-connection'

/** Reports each download of the page once it has ended. */
export function watchDownloads(
  page: DevtoolsSession,
  onFinished: (download: DownloadResult) => void,
): void {
  const urls = new Map<string, string>()
  page.on('Page.downloadWillBegin', ({ guid, url }) => urls.set(guid, url))
  page.on('Page.downloadProgress', ({ guid, state }) => {
    const url = urls.get(guid)
    if (url === undefined || state === 'inProgress') return
    // Removed before reporting, so a repeated end event for this guid is ignored.
    urls.delete(guid)
    onFinished({ url, saved: state === 'completed' })
  })
}
