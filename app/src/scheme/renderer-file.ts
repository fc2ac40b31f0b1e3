import { join, resolve, sep } from 'node:path'
import { isClientRoute } from '../../../contract/routes'

/** The file behind an address of the local pages; nothing when it lies outside their folder. */
export function rendererFileForUrl(rendererRoot: string, url: URL): string | undefined {
  if (url.host !== 'app') return undefined
  const path = decodeURIComponent(url.pathname || '/')
  if (isClientRoute(path)) return join(rendererRoot, 'index.html')
  const root = resolve(rendererRoot)
  const file = resolve(root, path.replace(/^\/+/, ''))
  return file.startsWith(root + sep) ? file : undefined
}
