import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { root } from './paths.mjs'

const ATTEMPTS = 20
const RETRY_DELAY_MS = 100

/** Loads the built local service. */
export async function loadLocalService() {
  const entry = pathToFileURL(join(root, 'local-service/dist/main.js')).href
  return /** @type {Promise<typeof import('../local-service/main')>} */ (import(entry))
}

/**
 * Binds the service's ports in this process. Returns the function that starts the service, or logs
 * the reason and returns undefined.
 * @param {typeof import('../local-service/main')} service
 * @param {string[]} args
 */
export async function bindLocalService(service, args) {
  for (let attempt = 1; ; attempt++) {
    try {
      return await service.bindLocalService(args)
    } catch (error) {
      const { code, port, message } = /** @type {NodeJS.ErrnoException & { port?: number }} */ (
        error
      )
      const isPortInUse = code === 'EADDRINUSE'
      if (!isPortInUse || attempt === ATTEMPTS) {
        const reason = isPortInUse ? `port ${port} is in use; it may already be running` : message
        console.error(`The local service could not start: ${reason}.`)
        return undefined
      }
      // An application that has just quit frees its ports a moment after its window has closed.
      await delay(RETRY_DELAY_MS)
    }
  }
}
