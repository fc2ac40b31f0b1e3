import { join } from 'node:path'
import type { Account, Session } from '../accounts/account'
import type { ProjectRecord } from '../projects/project-record'
import { type Collection, openCollection } from './collection'

/** All that the service remembers; a restart loses nothing of it. */
export interface Records {
  accounts: Collection<Account>
  sessions: Collection<Session>
  projects: Collection<ProjectRecord>
}

export function openRecords(folder: string): Records {
  return {
    accounts: openCollection(join(folder, 'accounts.json')),
    sessions: openCollection(join(folder, 'sessions.json')),
    projects: openCollection(join(folder, 'projects.json')),
  }
}

export function saveRecords(records: Records): void {
  for (const collection of Object.values(records)) collection.save()
}
