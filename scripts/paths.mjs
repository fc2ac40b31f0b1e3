// First, because older versions of Node.js have no `import.meta.dirname`. Every script imports this.
import './require-node-version.mjs'

import { join, resolve } from 'node:path'

export const root = resolve(import.meta.dirname, '..')

/** Build state that persists between runs. */
export const stateFolder = join(root, '.orvanta')
