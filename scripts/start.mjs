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

const service = hasConfiguredService() ? undefined : await startLocalService()
const application = spawn(
  process.execPath,
  [join(root, 'app/dist/main.js'), ...process.argv.slice(2)],
  { cwd: root, stdio: 'inherit' },
)
// The terminal tells the application as well; it ends in its own time.
process.on('SIGINT', () => {})
process.on('SIGTERM', () => application.kill('SIGTERM'))
const [exitCode] = await once(application, 'exit')
service?.kill()
process.exitCode = exitCode ?? 1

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
  })
  child.stdout.pipe(process.stdout)
  await Promise.race([once(child.stdout, 'data'), once(child, 'exit')])
  return child
}
