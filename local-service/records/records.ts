import { join } from 'node:path'
import type { Account, Session } from '../accounts/account'
import type { SignInToken } from '../accounts/sign-in-token'
import type { AssetRecord } from '../assets/asset'
import type { ProjectRecord } from '../projects/project-record'
import type { VariantPicture } from '../variants/variant-picture'
import { type Collection, openCollection } from './collection'

/** All that the service remembers; a restart loses nothing of it. */
export interface Records {
  accounts: Collection<Account>
  sessions: Collection<Session>
  signInTokens: Collection<SignInToken>
  projects: Collection<ProjectRecord>
  assets: Collection<AssetRecord>
  pictures: Collection<VariantPicture>
}

export function openRecords(folder: string): Records {
  const open = <Item extends { id: string }>(name: string) =>
    openCollection<Item>(join(folder, `${name}.json`))
  return {
    accounts: open('accounts'),
    sessions: open('sessions'),
    signInTokens: open('sign-in-tokens'),
    projects: open('projects'),
    assets: open('assets'),
    pictures: open('pictures'),
  }
}

export function saveRecords(records: Records): void {
  for (const collection of Object.values(records)) collection.save()
}
