/*
 * Sets up, builds, then hosts the local service in this process, forwarding command-line
 * arguments.
 */
import { buildAll } from './build.mjs'
import { bindLocalService, loadLocalService } from './local-service.mjs'
import { setup } from './setup.mjs'

await setup()
await buildAll()

/**
 * Loading must follow the build, because it imports built output.
 */
const startService = await bindLocalService(await loadLocalService(), process.argv.slice(2))
if (startService) await startService()
else process.exitCode = 1
