/*
 * Runs the Vitest suite once after setup, forwarding command-line arguments and Vitest's exit
 * status.
 */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { root } from './paths.mjs'
import { setup } from './setup.mjs'

await setup()
const vitest = join(root, 'node_modules/vitest/vitest.mjs')
const args = [vitest, 'run', ...process.argv.slice(2)]
// `status` is null if a signal ended Vitest; that counts as failure.
process.exitCode = spawnSync(process.execPath, args, { cwd: root, stdio: 'inherit' }).status ?? 1
