import { join, resolve, sep } from 'node:path'
import { isClientRoute } from '../../../contract/routes'

/** Maps an `orvanta://app` URL to a file. Returns undefined if it escapes the renderer folder. */
export function rendererFileForUrl(rendererRoot: string, url: URL): string | undefined {
  if (url.host !== 'app') return undefined
  const path = decodeURIComponent(url.pathname || '/')
  if (isClientRoute(path)) return join(rendererRoot, 'index.html')
  const root = resolve(rendererRoot)
  const file = resolve(root, path.replace(/^\/+/, ''))
  return file.startsWith(root + sep) ? file : undefined
}
