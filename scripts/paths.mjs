import { join, resolve } from 'node:path'

export const root = resolve(import.meta.dirname, '..')

/** Build state that persists between runs. */
export const stateFolder = join(root, '.orvanta')
