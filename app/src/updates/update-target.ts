import type { PlatformUpdater } from '../runtime/desktop-runtime'

/** How the platform's updater is fed and how it names what it has downloaded. */
export interface UpdateTarget {
  readonly platform: 'macos' | 'windows'
  readonly architecture: 'universal'
  feed(url: string): Parameters<PlatformUpdater['setFeed']>[0]
  /** Nothing when the event of the finished download names no version. */
  downloadedVersion(eventDetails: readonly unknown[]): string | undefined
}

const MACOS: UpdateTarget = {
  platform: 'macos',
  architecture: 'universal',
  feed: (url) => ({ url, serverType: 'json' }),
  downloadedVersion: ([, , releaseName]) => textOrNothing(releaseName),
}

const WINDOWS: UpdateTarget = {
  platform: 'windows',
  architecture: 'universal',
  feed: (url) => ({ url, provider: 'generic' }),
  downloadedVersion: ([info]) => textOrNothing((info as { version?: unknown } | null)?.version),
}

/** Nothing where the application cannot update itself. */
export function desktopUpdateTarget(platform: NodeJS.Platform): UpdateTarget | undefined {
  if (platform === 'darwin') return MACOS
  if (platform === 'win32') return WINDOWS
  return undefined
}

function textOrNothing(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined
}
