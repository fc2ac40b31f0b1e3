import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { buildAll } from './build.mjs'
import { root } from './paths.mjs'
import { setup } from './setup.mjs'

await setup()
const { runnerImport } = await import('vite')
await buildAll()

// `npm run bench -- layout` runs the suites whose file name contains "layout".
const filter = process.argv[2] ?? ''
const folder = join(root, 'e2e/bench')
// Node would load the package's CommonJS build, which has no named exports.
const alias = { 'opentype.js': 'opentype.js/dist/opentype.mjs' }
for (const file of readdirSync(folder).sort()) {
  if (!file.endsWith('.bench.ts') || !file.includes(filter)) continue
  const { module } = await runnerImport(join(folder, file), { resolve: { alias } })
  await module.measure()
}
