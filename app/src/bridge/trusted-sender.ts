import type { BridgeCaller } from '../runtime/desktop-runtime'
import type { HostSettings } from '../settings/host-settings'
import { isAllowedDevelopmentRendererUrl, isAppPage } from '../settings/local-pages'
import { parseUrl } from '../settings/parse-url'

/** Only local pages may call the host: a narrower set than the URLs that the window may show. */
export function isTrustedSender(settings: HostSettings, { url }: BridgeCaller): boolean {
  const page = parseUrl(url)
  return page !== undefined && (isAppPage(page) || isAllowedDevelopmentRendererUrl(settings, url))
}

export function ensureTrustedSender(settings: HostSettings, caller: BridgeCaller): void {
  if (!isTrustedSender(settings, caller)) {
    throw new Error('Blocked untrusted desktop bridge caller.')
  }
}
