import type { RuntimeWindow } from '../runtime/desktop-runtime'
import { isRemoteUrl } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'
import { isAllowedRendererUrl, isRemoteAuthUrl, isSafeExternalUrl } from './classify-url'

export interface NavigationRoads {
  readonly settings: HostSettings
  /** Hands the address to the system's own program for it. */
  openOutside(url: string): void
  /** Leads the window back to the local pages. */
  returnToLocal(url: string): void
  loadUrl(url: string): void
}

/** Keeps the window on local pages: everything else goes to the system browser or nowhere. */
export function configureWebContentsGuards(window: RuntimeWindow, roads: NavigationRoads): void {
  const { settings } = roads

  function sendAway(url: string): void {
    if (isRemoteAuthUrl(settings, url)) roads.openOutside(url)
    else if (isRemoteUrl(settings, url)) roads.returnToLocal(url)
    else if (isSafeExternalUrl(url)) roads.openOutside(url)
  }

  // A redirect can still lead to a page of the service.
  function leaveRemotePage(url: string): void {
    if (isRemoteUrl(settings, url) && !isRemoteAuthUrl(settings, url)) roads.returnToLocal(url)
  }

  window.on('will-navigate', (event) => {
    if (isAllowedRendererUrl(settings, event.url)) return
    event.cancel()
    sendAway(event.url)
  })
  window.on('new-window', (url) => {
    if (isAllowedRendererUrl(settings, url)) roads.loadUrl(url)
    else sendAway(url)
  })
  window.on('did-navigate', leaveRemotePage)
  window.on('did-navigate-in-page', leaveRemotePage)
}
