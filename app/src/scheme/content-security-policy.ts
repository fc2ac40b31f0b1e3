import { webBaseOrigin } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'

/** What the local pages may load: scripts of their own, frames of the service's web pages only. */
export function contentSecurityPolicy(settings: HostSettings): string {
  return [
    "default-src 'self' data: blob:",
    // WebAssembly draws the layer editor's pages.
    "script-src 'self' 'wasm-unsafe-eval'",
    "worker-src 'self' blob:",
    "style-src 'self' 'unsafe-inline'",
    // The local stand-in of the service has no https.
    "img-src 'self' orvanta: data: blob: https: http://127.0.0.1:*",
    `frame-src ${webBaseOrigin(settings)}`,
    "object-src 'none'",
    "base-uri 'none'",
  ].join('; ')
}
