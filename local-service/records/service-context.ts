import type { Designer } from '../designers/designer'
import type { Records } from './records'
import type { Settings } from './settings'

/** The state and dependencies of the service's operations. */
export interface ServiceContext {
  /** Holds the records and the bytes of files. */
  folder: string
  records: Records
  settings: Settings
  designers: readonly Designer[]
  now(): Date
}
