import type { PageReport } from '../page-report'

/** Reports requests for a new window to the host instead of opening one. */
export function interceptNewWindows(report: (message: PageReport) => void): void {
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
  // Listen in the bubble phase on window, so that the page's own handlers run first.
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
