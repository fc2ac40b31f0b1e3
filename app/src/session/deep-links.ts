import { isDesktopAuthCallbackUrl } from './login-urls'

/** Queues deep links until the application is ready to handle them. */
export interface DeepLinks {
  /** Ignores everything but sign-in links. */
  handleProtocolUrls(urls: readonly string[]): void
  /** Handles the links that launched the application, then the queued ones. */
  drainPendingProtocolUrls(launchUrls: readonly string[], onSignInLink: (url: string) => void): void
}

export function protocolUrlsFromArgv(argv: readonly string[]): string[] {
  return argv.filter((argument) => argument.startsWith('orvanta://'))
}

export function createDeepLinks(): DeepLinks {
  const pendingProtocolUrls: string[] = []
  let handleProtocolUrl = (url: string): void => void pendingProtocolUrls.push(url)

  function handleProtocolUrls(urls: readonly string[]): void {
    for (const url of urls.filter(isDesktopAuthCallbackUrl)) handleProtocolUrl(url)
  }

  return {
    handleProtocolUrls,
    drainPendingProtocolUrls(launchUrls, onSignInLink) {
      handleProtocolUrl = onSignInLink
      handleProtocolUrls([...launchUrls, ...pendingProtocolUrls.splice(0)])
    },
  }
}
