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

let askedToEnd = false
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.on(signal, () => {
    if (askedToEnd) process.exit(1)
    askedToEnd = true
    runtime.quit()
  })
}

startHost({ runtime, environment: process.env, applicationFolder }).catch((error: Error) => {
  console.error(error.message)
  process.exit(1)
})
