import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { createLocaleSelection } from './locale-selection'
import { type CatalogLoaders, createMessageStore } from './message-store'
import { buildMessages, withParams } from './messages'

/** A store whose catalog loads stay pending until the test settles them. */
function setUp(language: string) {
  const loads: { locale: string; settle(succeeds: boolean): void }[] = []
  const loaders: CatalogLoaders = new Map(
    ['de', 'fr'].map((locale) => [
      locale,
      () =>
        new Promise((resolve, reject) => {
          const catalog = { menu: { open: `${locale} open` }, tools: { pen: `${locale} pen` } }
          loads.push({
            locale,
            settle: (succeeds) =>
              succeeds ? resolve({ default: catalog }) : reject(new Error('offline')),
          })
        }),
    ]),
  )
  const { activeLocale, setLocale } = createLocaleSelection({ navigator: { language } })
  const { defineMessageGroup } = createMessageStore(activeLocale, loaders)
  return {
    setLocale,
    menu: defineMessageGroup('menu', { open: 'Open', save: 'Save' }),
    tools: defineMessageGroup('tools', { pen: 'Pen' }),
    requested: () => loads.map((load) => load.locale),
    async settle(index: number, succeeds = true) {
      loads[index]!.settle(succeeds)
      await setImmediate()
    },
  }
}

test('loads once when first observed, and shows English until then', async () => {
  const { menu, tools, requested, settle } = setUp('de')
  expect(requested()).toEqual([])

  menu.subscribe(() => {})
  tools.subscribe(() => {})
  expect(requested()).toEqual(['de'])
  expect(menu.getState().open).toBe('Open')

  await settle(0)
  expect(menu.getState()).toEqual({ open: 'de open', save: 'Save' })
  expect(tools.getState().pen).toBe('de pen')
})

test('a load that finishes after the locale changed only fills the cache', async () => {
  const { menu, setLocale, requested, settle } = setUp('de')
  const shown: string[] = []
  menu.subscribe(({ open }) => shown.push(open))
  setLocale('fr')
  await settle(0)
  expect(shown).toEqual([])

  await settle(1)
  setLocale('en')
  setLocale('de')
  expect(shown).toEqual(['fr open', 'Open', 'de open'])
  expect(requested()).toEqual(['de', 'fr'])
})

test('a failed load keeps the texts and is retried only after a change of locale', async () => {
  const { menu, tools, setLocale, requested, settle } = setUp('de')
  menu.subscribe(() => {})
  await settle(0)
  setLocale('fr')
  await settle(1, false)
  tools.subscribe(() => {})
  setLocale('unlisted')
  expect(menu.getState().open).toBe('de open')
  expect(requested()).toEqual(['de', 'fr'])

  setLocale('fr')
  await settle(2)
  expect(menu.getState().open).toBe('fr open')
})

test('a group follows the locale from its first subscriber to its last', async () => {
  const { menu, setLocale, settle } = setUp('de')
  const listener = () => {}
  const unsubscribeFirst = menu.subscribe(listener)
  const unsubscribeSecond = menu.subscribe(listener)
  unsubscribeFirst()
  unsubscribeFirst()
  await settle(0)
  unsubscribeSecond()
  setLocale('en')
  expect(menu.getState().open).toBe('de open')

  menu.subscribe(listener)
  expect(menu.getState().open).toBe('Open')
})

test('parameters are inserted literally, and placeholders without a value stay', () => {
  const base = { summary: withParams('{count} variants · {names}') }
  const { summary } = buildMessages(base, { summary: '{count} Varianten · {names}' })
  expect(summary({ count: 2, names: "$& $' $$", unused: 1 })).toBe("2 Varianten · $& $' $$")
  expect(buildMessages(base).summary({ count: 2 })).toBe('2 variants · {names}')
})
