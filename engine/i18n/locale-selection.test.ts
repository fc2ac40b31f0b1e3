/*
 * Checks how the initial locale follows from the stored choice and the browser's languages, and
 * how `setLocale` changes both the store and the storage. Small fake environments stand in for
 * `window`.
 */
import { expect, test } from 'vitest'
import { createLocaleSelection, type LocaleEnvironment } from './locale-selection'

function memoryStorage(stored?: string) {
  // The key must equal the one that `createLocaleSelection` uses, or the stored value is not
  // found.
  const entries = new Map([['tessaline-locale', stored]])
  return {
    getItem: (key: string) => entries.get(key) ?? null,
    setItem: (key: string, value: string) => void entries.set(key, value),
  }
}

/**
 * Each call builds a new selection from the environment, which acts as a restart when the storage
 * is shared.
 */
const initialLocale = (environment: LocaleEnvironment) =>
  createLocaleSelection(environment).activeLocale.getState()

// "zh-TW" matches neither whole nor as "zh", so "ja" follows. A non-empty list without a match
// gives English and ignores `language`; only an empty list falls back to "pl-PL".
test.each([
  [['de-AT', 'fr'], 'de'],
  [['pt-BR', 'es-MX'], 'es'],
  [['ZH-cn'], 'zh-CN'],
  [['zh-TW', 'ja'], 'ja'],
  [['zh-Hans-CN', 'zh', 'zh_CN', 'constructor'], 'en'],
  [[], 'pl'],
])('preferred languages %j select %s', (languages, locale) => {
  expect(initialLocale({ navigator: { languages, language: 'pl-PL' } })).toBe(locale)
})

// A stored code must match exactly, unlike a browser tag, so "zh-cn" is ignored.
test.each([
  ['de', 'de'],
  ['zh-cn', 'fr'],
  ['', 'fr'],
])('the stored choice "%s" selects %s in a French browser', (stored, locale) => {
  const environment = { localStorage: memoryStorage(stored), navigator: { language: 'fr' } }
  expect(initialLocale(environment)).toBe(locale)
})

test('a choice survives a restart, and clearing it returns to the browser language', () => {
  const environment = { localStorage: memoryStorage(), navigator: { language: 'fr' } }
  const { activeLocale, setLocale } = createLocaleSelection(environment)
  setLocale('ja')
  expect([activeLocale.getState(), initialLocale(environment)]).toEqual(['ja', 'ja'])
  setLocale('')
  expect([activeLocale.getState(), initialLocale(environment)]).toEqual(['fr', 'fr'])
})

test('works without language information and with blocked storage', () => {
  const { activeLocale, setLocale } = createLocaleSelection({
    // The getter throws on access, before `getItem` or `setItem` is reached, so "ru" is held by
    // the store alone.
    get localStorage(): Storage {
      throw new DOMException('Access is denied', 'SecurityError')
    },
  })
  expect(activeLocale.getState()).toBe('en')
  setLocale('ru')
  expect(activeLocale.getState()).toBe('ru')
})
