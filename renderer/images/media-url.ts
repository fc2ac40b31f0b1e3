import { getDesktopBridge } from '../api/client/desktop-bridge'
import { resolveAvatarUrl } from './image-url'

const PROTECTED_PATH =
  /^\/api\/(?:variants\/[A-Za-z0-9_-]+\/(?:image|download)|assets\/[A-Za-z0-9_-]+\/content)$/i

/** Maps an image URL that needs the session to one that the host proxies; "" for other URLs. */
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

/** Turns an image URL from the service into one the page can load; "" if there is none. */
export function resolveMediaUrl(url: string | null | undefined, apiBaseUrl: string): string {
  const trimmed = url?.trim() ?? ''
  if (!trimmed) return ''
  const protectedUrl = protectedMediaUrl(trimmed, apiBaseUrl)
  if (protectedUrl) return protectedUrl
  if (/^(?:https?|data|blob|orvanta):/i.test(trimmed)) return trimmed
  if (trimmed.startsWith('/__desktop-dev/')) return new URL(trimmed, window.location.origin).href
  if (trimmed === '/logo_fire.png' || /^\/mock-(?:assets|images)\//.test(trimmed)) {
    return resolveAvatarUrl(trimmed)
  }
  if (!trimmed.startsWith('/')) return trimmed
  return apiBaseUrl ? apiBaseUrl.replace(/\/$/, '') + trimmed : ''
}
