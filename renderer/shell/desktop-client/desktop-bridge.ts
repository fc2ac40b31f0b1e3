import type { OrvantaDesktop } from '../../../contract/bridge'

type Groups = Omit<OrvantaDesktop, 'getEnvironment' | 'api'>

/** The host's bridge as a page must expect it: an older host lacks members that were added later. */
export type DesktopBridge = Pick<OrvantaDesktop, 'getEnvironment' | 'api'> & {
  [Group in keyof Groups]?: Partial<Groups[Group]>
}

declare global {
  interface Window {
    orvantaDesktop?: OrvantaDesktop
  }
}

export function getDesktopBridge(): DesktopBridge | undefined {
  return globalThis.window?.orvantaDesktop
}
