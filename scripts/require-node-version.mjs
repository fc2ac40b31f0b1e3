/*
 * Ends the importing process with status 1 when Node.js is older than the minimum in package.json.
 */
import { readFileSync } from 'node:fs'

const { engines } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'))
const required = engines.node.replace('>=', '')
const current = process.versions.node
// Numeric collation ranks 9 below 10; plain string order would not.
if (current.localeCompare(required, 'en', { numeric: true }) < 0) {
  console.error(`OrvantaAI needs Node.js ${required} or newer, but this is Node.js ${current}.`)
  process.exit(1)
}
