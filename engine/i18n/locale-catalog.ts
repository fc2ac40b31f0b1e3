import type * as english from './catalogs/en'

/** One translation: every key of every English group, as plain text. */
export type LocaleCatalog = {
  readonly [Group in keyof typeof english]: Readonly<Record<keyof (typeof english)[Group], string>>
}
