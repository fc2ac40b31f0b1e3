import type { PlatformUpdater } from '../runtime/desktop-runtime'

/** The per-platform differences in feed options and download events. */
export interface UpdateTarget {
  readonly platform: 'macos' | 'windows'
  readonly architecture: 'universal'
  feed(url: string): Parameters<PlatformUpdater['setFeed']>[0]
  /** The version in the "update-downloaded" event, if it has one. */
  downloadedVersion(eventDetails: readonly unknown[]): string | undefined
}

const MACOS: UpdateTarget = {
  platform: 'macos',
  architecture: 'universal',
  feed: (url) => ({ url, serverType: 'json' }),
  downloadedVersion: ([, , releaseName]) => nonEmptyString(releaseName),
}

const WINDOWS: UpdateTarget = {
  platform: 'windows',
  architecture: 'universal',
  feed: (url) => ({ url, provider: 'generic' }),
  downloadedVersion: ([info]) => nonEmptyString((info as { version?: unknown } | null)?.version),
}

/** Undefined on platforms without automatic updates. */
export function desktopUpdateTarget(platform: NodeJS.Platform): UpdateTarget | undefined {
  if (platform === 'darwin') return MACOS
  if (platform === 'win32') return WINDOWS
  return undefined
}

function nonEmptyString(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined
}
