import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { seedDemoProjects } from './control/seed-demo-projects'
import { startLocalService } from './start-local-service'

const { values: options } = parseArgs({
  options: {
    folder: { type: 'string', default: '.orvanta/local-service' },
    'api-port': { type: 'string', default: '5001' },
    'web-port': { type: 'string', default: '5173' },
    /** Workflows advance only through control calls, and no demo projects are seeded. */
    manual: { type: 'boolean', default: false },
  },
})
const folder = resolve(options.folder)
const isNew = !existsSync(folder)

const service = await startLocalService({
  folder,
  apiPort: Number(options['api-port']),
  webPort: Number(options['web-port']),
  automatic: !options.manual,
}).catch((error) => {
  const isRunning = error.code === 'EADDRINUSE'
  const reason = isRunning
    ? `port ${error.port} is in use; it may already be running`
    : error.message
  console.error(`The local service could not start: ${reason}.`)
  process.exit(1)
})
if (isNew && !options.manual) seedDemoProjects(service.control)
console.log(
  `The local service is listening at ${service.apiUrl}, its web pages at ${service.webUrl}.`,
)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void service.close().then(() => process.exit(0)))
}
