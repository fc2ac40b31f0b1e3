import { join, resolve } from 'node:path'

export const root = resolve(import.meta.dirname, '..')

/** What the scripts remember between runs; no user data. */
export const stateFolder = join(root, '.orvanta')
