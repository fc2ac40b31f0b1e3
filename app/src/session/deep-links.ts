import { isDesktopAuthCallbackUrl } from './login-addresses'

/** Links that arrive before the application can follow them wait here. */
export interface DeepLinks {
  /** Takes the links among the arguments of a command line. */
  handleProtocolUrls(candidates: readonly string[]): void
  /** Follows the links that started the application, then those that have waited. */
  start(launchArguments: readonly string[], follow: (url: string) => void): void
}

export function createDeepLinks(): DeepLinks {
  const pendingProtocolUrls: string[] = []
  let follow = (url: string): void => void pendingProtocolUrls.push(url)
  return {
    handleProtocolUrls(candidates) {
      for (const url of candidates.filter(isDesktopAuthCallbackUrl)) follow(url)
    },
    start(launchArguments, newFollow) {
      follow = newFollow
      const first = launchArguments.filter(isDesktopAuthCallbackUrl)
      for (const url of [...first, ...pendingProtocolUrls.splice(0)]) follow(url)
    },
  }
}
