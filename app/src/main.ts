import { resolve } from 'node:path'
import { BrowserRuntime } from './runtime/browser/browser-runtime'
import { startHost } from './start-host'

// This module runs bundled, from app/dist.
const applicationFolder = resolve(import.meta.dirname, '..')

const runtime = new BrowserRuntime({
  applicationFolder,
  environment: process.env,
  launchArguments: process.argv.slice(2),
  onExit: () => process.exit(),
})

// Once the terminal is gone, logging must not crash the host in the middle of image requests.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

for (const signal of ['SIGTERM', 'SIGHUP'] as const) process.on(signal, () => runtime.forceQuit())
let interrupted = false
process.on('SIGINT', () => {
  // A second Ctrl+C exits without waiting for running image requests.
  if (interrupted) process.exit(1)
  interrupted = true
  runtime.forceQuit()
})

startHost({
  runtime,
  environment: process.env,
  applicationFolder,
  // To scripts/start.mjs. Without the callback, an error would crash the host if that has exited.
  onFirstInstance: () => process.send?.('first-instance', () => {}),
}).catch((error: Error) => {
  console.error(error.message)
  process.exit(1)
})
