import { webBaseOrigin } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'

/** Keeps an SVG or HTML file from the service or a model from running scripts as a page. */
export const UNTRUSTED_CONTENT_POLICY =
  "sandbox; default-src 'none'; img-src 'self' data:; style-src 'unsafe-inline'"

/** The local pages' policy: only their own scripts, and only the service's pages in frames. */
export function contentSecurityPolicy(settings: HostSettings): string {
  return [
    "default-src 'self' data: blob:",
    // The layer editor renders with WebAssembly.
    "script-src 'self' 'wasm-unsafe-eval'",
    "worker-src 'self' blob:",
    "style-src 'self' 'unsafe-inline'",
    // The local service has no HTTPS.
    "img-src 'self' orvanta: data: blob: https: http://127.0.0.1:*",
    `frame-src ${webBaseOrigin(settings)}`,
    "object-src 'none'",
    "base-uri 'none'",
  ].join('; ')
}
