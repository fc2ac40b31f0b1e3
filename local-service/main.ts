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
    /** Workflows wait for control calls, and there are no projects to begin with. */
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
}).catch((failure) => {
  const isRunning = failure.code === 'EADDRINUSE'
  const reason = isRunning
    ? `port ${failure.port} is in use; perhaps it runs already`
    : failure.message
  console.error(`The local service could not start: ${reason}.`)
  process.exit(1)
})
if (isNew && !options.manual) seedDemoProjects(service.control)
console.log(`The local service answers at ${service.apiUrl}, its web pages at ${service.webUrl}.`)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void service.close().then(() => process.exit(0)))
}
