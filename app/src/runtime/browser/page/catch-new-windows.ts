import type { PageReport } from './page-settings'

/** Requests for a new window become a report; the browser opens none. */
export function catchNewWindows(report: (message: PageReport) => void): void {
  const requestWindow = (url: string) => {
    if (URL.canParse(url, document.baseURI)) {
      report({ type: 'new-window', url: new URL(url, document.baseURI).href })
    }
  }
  window.open = (url = 'about:blank') => {
    requestWindow(String(url))
    return null
  }
  const onClick = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
    if (event.defaultPrevented || !link?.href || !wantsNewWindow(event, link)) return
    event.preventDefault()
    requestWindow(link.href)
  }
  // On the window and after the page's own listeners: a link that the page handles is left to it.
  window.addEventListener('click', onClick)
  window.addEventListener('auxclick', onClick)
}

function wantsNewWindow(event: MouseEvent, link: HTMLAnchorElement): boolean {
  if (event.button === 2) return false
  return (
    link.target === '_blank' ||
    event.button === 1 ||
    event.ctrlKey ||
    event.metaKey ||
    event.shiftKey
  )
}
