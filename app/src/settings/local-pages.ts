import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { type HostSettings, isDevelopmentMode } from './host-settings'
import { isLoopbackHost } from './is-loopback-host'
import { parseUrl } from './parse-url'

/** The origin of the local pages. */
export const APP_ORIGIN = 'orvanta://app'

/** The dev server that replaces the built pages, if one is configured. */
function configuredDevelopmentRendererUrl(settings: HostSettings): URL | undefined {
  const rawUrl = settings.environment.ORVANTA_DESKTOP_RENDERER_URL
  if (!rawUrl || !isDevelopmentMode(settings)) return undefined
  const url = parseUrl(rawUrl)
  return url?.protocol === 'http:' && isLoopbackHost(url.hostname) ? url : undefined
}

export function isAllowedDevelopmentRendererUrl(settings: HostSettings, url: string): boolean {
  const origin = configuredDevelopmentRendererUrl(settings)?.origin
  return origin !== undefined && parseUrl(url)?.origin === origin
}

export function rendererMode(settings: HostSettings): 'packaged' | 'development' {
  return configuredDevelopmentRendererUrl(settings) ? 'development' : 'packaged'
}

/** The URL of a local page. A path that leaves the application becomes "/index". */
export function localStartUrl(settings: HostSettings, path = '/index'): string {
  const target = parseUrl(path, APP_ORIGIN)
  const isLocal = target && isAppPage(target) && target.pathname.startsWith('/')
  const page = isLocal ? target.pathname + target.search : '/index'
  const developmentUrl = configuredDevelopmentRendererUrl(settings)
  return (developmentUrl?.origin ?? APP_ORIGIN) + page
}

export function isAppPage(url: URL): boolean {
  return url.protocol === 'orvanta:' && url.host === 'app'
}

/** The folder of the built pages. */
export function rendererRootDir({ applicationFolder }: HostSettings): string {
  const built = join(applicationFolder, 'renderer-dist')
  return existsSync(join(built, 'index.html')) ? built : join(applicationFolder, 'renderer')
}
