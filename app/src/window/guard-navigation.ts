import type { RuntimeWindow } from '../runtime/desktop-runtime'
import { isRemoteUrl } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'
import { isAllowedRendererUrl, isRemoteAuthUrl, isSafeExternalUrl } from './classify-url'

export interface NavigationHandlers {
  readonly settings: HostSettings
  /** Opens the URL with the system's default handler. */
  safeOpenExternal(url: string): void
  /** Returns the window to the local pages. */
  returnToLocal(url: string): void
  loadUrl(url: string): void
}

/** Keeps the window on local pages: everything else goes to the system browser or nowhere. */
export function configureWebContentsGuards(
  window: RuntimeWindow,
  handlers: NavigationHandlers,
): void {
  const { settings } = handlers

  function handleBlockedUrl(url: string): void {
    if (isRemoteAuthUrl(settings, url)) handlers.safeOpenExternal(url)
    else if (isRemoteUrl(settings, url)) handlers.returnToLocal(url)
    else if (isSafeExternalUrl(url)) handlers.safeOpenExternal(url)
  }

  // Frames show remote content, which must never navigate the main window.
  function openFromSubframe(url: string): void {
    if (isRemoteUrl(settings, url) || isSafeExternalUrl(url)) handlers.safeOpenExternal(url)
  }

  // A redirect can still lead to a page of the service.
  function leaveRemotePage(url: string): void {
    if (isRemoteUrl(settings, url) && !isRemoteAuthUrl(settings, url)) handlers.returnToLocal(url)
  }

  window.on('will-navigate', (event) => {
    if (isAllowedRendererUrl(settings, event.url)) return
    event.cancel()
    handleBlockedUrl(event.url)
  })
  window.on('new-window', ({ url, fromSubframe }) => {
    if (fromSubframe) openFromSubframe(url)
    else if (isAllowedRendererUrl(settings, url)) handlers.loadUrl(url)
    else handleBlockedUrl(url)
  })
  window.on('did-navigate', leaveRemotePage)
  window.on('did-navigate-in-page', leaveRemotePage)
}
