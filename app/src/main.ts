import { resolve } from 'node:path'
import { BrowserRuntime } from './runtime/browser/browser-runtime'
import { startHost } from './start-host'

// The built file lies in app/dist.
const applicationFolder = resolve(import.meta.dirname, '..')

const runtime = new BrowserRuntime({
  applicationFolder,
  environment: process.env,
  launchArguments: process.argv.slice(2),
  onEnded: () => process.exit(),
})

for (const signal of ['SIGTERM', 'SIGHUP'] as const) process.on(signal, () => runtime.quit())
let interrupted = false
process.on('SIGINT', () => {
  // Whoever presses Ctrl+C again will not wait for the last images.
  if (interrupted) process.exit(1)
  interrupted = true
  runtime.quit()
})

startHost({ runtime, environment: process.env, applicationFolder }).catch((error: Error) => {
  console.error(error.message)
  process.exit(1)
})
