import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './paths.mjs'
import { setup } from './setup.mjs'

setup()
// Only now are the packages there that the build needs.
const { buildAll } = await import('./build.mjs')
await buildAll()

/** @type {import('node:child_process').ChildProcess | undefined} */
let application
// The application ends in its own time, and the service after it. Of Ctrl+C it hears by itself.
process.on('SIGINT', () => application ?? process.exit(1))
for (const signal of ['SIGTERM', 'SIGHUP']) {
  process.on(signal, () => application?.kill('SIGTERM') ?? process.exit(1))
}

if (!hasConfiguredService()) await startLocalService()
application = spawn(process.execPath, [join(root, 'app/dist/main.js'), ...process.argv.slice(2)], {
  cwd: root,
  stdio: 'inherit',
})
const [exitCode] = await once(application, 'exit')
process.exit(exitCode ?? 1)

function hasConfiguredService() {
  if (process.env.ORVANTA_DESKTOP_API_BASE_URL) return true
  const settings = join(root, 'app/src/build-env.local.json')
  try {
    return existsSync(settings) && Boolean(JSON.parse(readFileSync(settings, 'utf8')).apiBaseUrl)
  } catch {
    return false
  }
}

/** Resolves once it answers, or has found another one running. */
async function startLocalService() {
  const child = spawn(process.execPath, [join(root, 'local-service/dist/main.js')], {
    cwd: root,
    stdio: ['ignore', 'pipe', 'inherit'],
    // What the application saves as it ends still needs the service.
    detached: process.platform !== 'win32',
  })
  process.on('exit', () => child.kill())
  child.stdout.pipe(process.stdout)
  await Promise.race([once(child.stdout, 'data'), once(child, 'exit')])
}
