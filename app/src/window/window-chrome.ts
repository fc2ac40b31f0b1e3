/*
 * Defines the title bar for each platform. windowChrome supplies the settings for creating a
 * window, and the two setters adjust an open one, each on its own platform only.
 */
import type { RuntimeWindow, TitleBarOverlay, WindowSettings } from '../runtime/desktop-runtime'

/**
 * Passed at creation and with each visibility change, so the buttons reappear in the same place.
 */
const MAC_TRAFFIC_LIGHT_POSITION = { x: 22, y: 24 }
const WINDOWS_TITLEBAR_OVERLAY_DEFAULT: TitleBarOverlay = {
  color: '#ededeb',
  symbolColor: '#62625b',
  height: 48,
}
/**
 * The height equals the default one, so switching changes only the colors and does not shift the
 * layout.
 */
const WINDOWS_TITLEBAR_OVERLAY_PREVIEW: TitleBarOverlay = {
  color: '#383836',
  symbolColor: '#ffffff',
  height: 48,
}

type WindowChrome = Pick<
  WindowSettings,
  'titleBar' | 'windowButtonPosition' | 'titleBarOverlay' | 'hideMenuBar'
>

export function windowChrome(platform: NodeJS.Platform): WindowChrome {
  if (platform === 'darwin') {
    return { titleBar: 'hidden', windowButtonPosition: MAC_TRAFFIC_LIGHT_POSITION }
  }
  if (platform === 'win32') {
    return {
      titleBar: 'hidden',
      titleBarOverlay: WINDOWS_TITLEBAR_OVERLAY_DEFAULT,
      hideMenuBar: true,
    }
  }
  return { titleBar: 'system' }
}

export function setMacTrafficLightVisibility(
  platform: NodeJS.Platform,
  window: RuntimeWindow | undefined,
  visible: boolean,
): void {
  // Without a window, or on one that lacks this method, the call does nothing.
  if (platform === 'darwin') window?.setWindowButtons?.(visible, MAC_TRAFFIC_LIGHT_POSITION)
}

/** Gives the title bar buttons the image preview's colors while the preview is open. */
export function setWindowsPreviewOverlayActive(
  platform: NodeJS.Platform,
  window: RuntimeWindow | undefined,
  active: boolean,
): void {
  if (platform !== 'win32') return
  window?.setTitleBarOverlay?.(
    active ? WINDOWS_TITLEBAR_OVERLAY_PREVIEW : WINDOWS_TITLEBAR_OVERLAY_DEFAULT,
  )
}
