import type { LocaleCatalog } from './locale-catalog'
import type { Locale } from './locales'

/** Each translation is a chunk of its own, fetched when its locale is first used. */
export const localeLoaders = new Map<Locale, () => Promise<{ default: LocaleCatalog }>>([
  ['de', () => import('./catalogs/de')],
  ['es', () => import('./catalogs/es')],
  ['fr', () => import('./catalogs/fr')],
  ['it', () => import('./catalogs/it')],
  ['ja', () => import('./catalogs/ja')],
  ['pl', () => import('./catalogs/pl')],
  ['ru', () => import('./catalogs/ru')],
  ['zh-CN', () => import('./catalogs/zh-CN')],
])
