/*
 * Opens one collection for each kind of record in a folder and saves them together. Files are read
 * once, on opening; after that the collections work in memory, and a save writes those that have
 * changed.
 */
import { join } from 'node:path'
import type { Account, Session, SignInToken } from '../accounts/account'

import type { AssetRecord } from '../assets/asset'
import type { DrawnImage } from '../image-model/drawn-image'
import type { ProjectRecord } from '../projects/project-record'
import type { VariantImage } from '../variants/variant-image'
import { type Collection, openCollection } from './collection'

/** The service's persistent state. */
export interface Records {
  accounts: Collection<Account>
  sessions: Collection<Session>
  signInTokens: Collection<SignInToken>
  projects: Collection<ProjectRecord>
  assets: Collection<AssetRecord>
  images: Collection<VariantImage>
  /** What the image model has drawn. */
  drawnImages: Collection<DrawnImage>
}

export function openRecords(folder: string): Records {
  // The name becomes the file name, as in projects.json, so under a changed name the collection
  // would no longer find its existing file.
  const open = <Item extends { id: string }>(name: string) =>
    openCollection<Item>(join(folder, `${name}.json`))
  return {
    accounts: open('accounts'),
    sessions: open('sessions'),
    signInTokens: open('sign-in-tokens'),
    projects: open('projects'),
    assets: open('assets'),
    images: open('pictures'),
    drawnImages: open('drawn-images'),
  }
}

/**
 * Saves run one after another. If one throws, the collections after it aren't written and stay
 * marked as changed for the next save.
 */
export function saveRecords(records: Records): void {
  for (const collection of Object.values(records)) collection.save()
}
