import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildAll } from './build.mjs'
import { bindLocalService, loadLocalService } from './local-service.mjs'
import { root } from './paths.mjs'
import { setup } from './setup.mjs'

// The environment is copied before the build sets NODE_ENV.
const env = { ...process.env }
await setup()
await buildAll()

const args = [join(root, 'app/dist/main.js'), ...process.argv.slice(2)]
const application = spawn(process.execPath, args, {
  cwd: root,
  env,
  stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
})

// This process hosts the service, so it must outlive the application, which saves as it quits.
application.on('exit', (code) => process.exit(code ?? 1))
// The terminal sends Ctrl+C to the application too.
process.on('SIGINT', () => {})
for (const signal of ['SIGTERM', 'SIGHUP']) {
  process.on(signal, () => {
    // On Windows `kill` leaves no time to save, and a closing console signals the application too.
    if (process.platform !== 'win32') application.kill('SIGTERM')
  })
}

if (!hasConfiguredService()) {
  // A second instance sends no message: it exits at once, and its service would with it.
  const [service] = await Promise.all([loadLocalService(), once(application, 'message')])
  const startService = await bindLocalService(service, [])
  await startService?.()
}

function hasConfiguredService() {
  if (env.ORVANTA_DESKTOP_API_BASE_URL) return true
  try {
    const settings = readFileSync(join(root, 'app/src/build-env.local.json'), 'utf8')
    return Boolean(JSON.parse(settings).apiBaseUrl)
  } catch {
    // Like the host, treat missing or malformed build settings as empty.
    return false
  }
}
