import type { OrvantaDesktop } from '../../../contract/bridge'

type Groups = Omit<OrvantaDesktop, 'getEnvironment' | 'api'>

/** The bridge with optional members, since an older host lacks those added later. */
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
