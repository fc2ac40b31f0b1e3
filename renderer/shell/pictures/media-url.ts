import { getDesktopBridge } from '../desktop-client/desktop-bridge'
import { resolveAvatarUrl } from './picture-url'

const PROTECTED_PATH =
  /^\/api\/(?:variants\/[A-Za-z0-9_-]+\/(?:image|download)|assets\/[A-Za-z0-9_-]+\/content)$/i

/** A picture that the service shows to its owner only, as an address that the host answers; else "". */
export function protectedMediaUrl(url: string, apiBaseUrl: string): string {
  if (typeof window === 'undefined') return ''
  const prefix = getDesktopBridge() ? 'orvanta://api' : '/__desktop-dev/protected-api'
  const path = url.replace(/[?#].*$/s, '')
  if (PROTECTED_PATH.test(path)) return prefix + url.slice('/api'.length)

  if (!apiBaseUrl || !/^https?:/i.test(url)) return ''
  if (!URL.canParse(url) || !URL.canParse(apiBaseUrl)) return ''
  const target = new URL(url)
  if (target.origin !== new URL(apiBaseUrl).origin || !PROTECTED_PATH.test(target.pathname)) {
    return ''
  }
  return prefix + target.pathname.slice('/api'.length) + target.search
}

/** What a page may show of an image address of the service; "" when there is nothing to show. */
export function resolveMediaUrl(url: string | null | undefined, apiBaseUrl: string): string {
  const address = url?.trim() ?? ''
  if (!address) return ''
  const protectedUrl = protectedMediaUrl(address, apiBaseUrl)
  if (protectedUrl) return protectedUrl
  if (/^(?:https?|data|blob|orvanta):/i.test(address)) return address
  if (address.startsWith('/__desktop-dev/')) return new URL(address, window.location.origin).href
  if (address === '/logo_fire.png' || /^\/mock-(?:assets|images)\//.test(address)) {
    return resolveAvatarUrl(address)
  }
  if (!address.startsWith('/')) return address
  return apiBaseUrl ? apiBaseUrl.replace(/\/$/, '') + address : ''
}
