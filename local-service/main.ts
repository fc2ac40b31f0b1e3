import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { listenOnPorts } from './http/listen'

/**
 * Binds the ports that the command line names, and returns a function that loads and starts the
 * service. Requests wait in between, so a client can be launched without waiting for the load.
 */
export async function bindLocalService(args: string[]): Promise<() => Promise<void>> {
  const { values: options } = parseArgs({
    args,
    options: {
      // This module runs bundled, from local-service/dist.
      folder: {
        type: 'string',
        default: resolve(import.meta.dirname, '../../.orvanta/local-service'),
      },
      'api-port': { type: 'string', default: '5001' },
      'web-port': { type: 'string', default: '5173' },
      /** Workflows advance only through control calls, and no demo projects are seeded. */
      manual: { type: 'boolean', default: false },
    },
  })
  const servers = await listenOnPorts(Number(options['api-port']), Number(options['web-port']))

  return async () => {
    const { serveLocalService } = await import('./start-local-service')
    const { seedDemoProjects } = await import('./control/seed-demo-projects')
    const folder = resolve(options.folder)
    const isNew = !existsSync(folder)
    const service = serveLocalService(servers, { folder, automatic: !options.manual })
    if (isNew && !options.manual) seedDemoProjects(service.control)
    console.log(
      `The local service is listening at ${service.apiUrl}, its web pages at ${service.webUrl}.`,
    )
  }
}
