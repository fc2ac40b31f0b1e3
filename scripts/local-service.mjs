import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { root } from './paths.mjs'

/**
 * Binds the built local service's ports in this process. Returns the function that starts the
 * service, or logs the reason and returns undefined.
 * @param {string[]} args
 */
export async function bindLocalService(args) {
  /** @type {typeof import('../local-service/main')} */
  const service = await import(pathToFileURL(join(root, 'local-service/dist/main.js')).href)
  return service.bindLocalService(args).catch((error) => {
    const isPortInUse = error.code === 'EADDRINUSE'
    const reason = isPortInUse
      ? `port ${error.port} is in use; it may already be running`
      : error.message
    console.error(`The local service could not start: ${reason}.`)
    return undefined
  })
}
