import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { root } from './paths.mjs'
import { setup } from './setup.mjs'

setup()
const { buildAll } = await import('./build.mjs')
await buildAll()
const args = [join(root, 'local-service/dist/main.js'), ...process.argv.slice(2)]
const service = spawn(process.execPath, args, { cwd: root, stdio: 'inherit' })
process.on('SIGINT', () => service.kill('SIGINT'))
process.on('SIGTERM', () => service.kill('SIGTERM'))
service.on('exit', (code) => process.exit(code ?? 1))
