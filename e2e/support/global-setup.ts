import { execFileSync } from 'node:child_process'
import { resolve } from 'node:path'

/** The tests drive the built application. */
export default function buildApplication(): void {
  const script = resolve(import.meta.dirname, '../../scripts/build.mjs')
  execFileSync(process.execPath, [script], { stdio: 'inherit' })
}
