import { join } from 'node:path'
import { root } from './paths.mjs'
import { setup } from './setup.mjs'

setup()
const { runnerImport } = await import('vite')
const { buildAll } = await import('./build.mjs')
await buildAll()
const { module } = await runnerImport(join(root, 'e2e/bench/measure.ts'))
await module.measure()
