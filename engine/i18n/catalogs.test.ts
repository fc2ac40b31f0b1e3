/*
 * Checks the translations against the English catalog. `flatten` brings each catalog into the same
 * "group.key" form, and `invariants` then extracts from each text the parts that must match the
 * English ones. Translations are loaded through `localeLoaders`, so the loaders are exercised too.
 */
import { describe, expect, test } from 'vitest'
import * as english from './catalogs/en'
import { localeLoaders } from './locale-loaders'
import { availableLocales } from './locales'
import type { BaseMessages } from './messages'

/** Every text of a catalog under "group.key". */
function flatten(catalog: Record<string, BaseMessages>): Map<string, string> {
  return new Map(
    Object.entries(catalog).flatMap(([group, messages]) =>
      Object.entries(messages).map(([key, message]): [string, string] => [
        `${group}.${key}`,
        typeof message === 'string' ? message : message.template,
      ]),
    ),
  )
}

const englishTexts = flatten(english)

/**
 * The single braces in the pattern catch malformed placeholders: "{ name}" yields "{" and "}"
 * instead of one match.
 */
const invariantPattern = new RegExp(
  [
    String.raw`(?<=\S)\{size\}|\{\w+\}|[{}]`,
    String.raw`[→↑↓·°\n]|…$|\.\.\.$|^ | $`,
    String.raw`Tessaline|Figma Community|RGB|HSL|HSB|OkHCL|latest\.json|Pexels|Unsplash|stock_photo`,
    'http://localhost:8080/v1|my-model-8b',
  ].join('|'),
  'g',
)

/** What no translation may change: placeholders, symbols, outer whitespace and product names. */
function invariants(texts: Map<string, string>) {
  // Matches keep their order, so a translation may not swap two placeholders. A text without
  // matches gives null, which `toEqual` tells apart from a missing key.
  return Object.fromEntries([...texts].map(([key, text]) => [key, text.match(invariantPattern)]))
}

test('exactly the English texts with placeholders take parameters', () => {
  const messages = Object.values<BaseMessages>(english).flatMap((group) => Object.values(group))
  const mismarked = messages.filter((message) =>
    typeof message === 'string' ? message.includes('{') : !message.template.includes('{'),
  )
  expect(mismarked).toEqual([])
  // This count has to change whenever an English text is added or removed.
  expect(englishTexts.size).toBe(604)
})

// English comes first in the list and has no loader, so it is skipped.
describe.each(availableLocales.slice(1))('the %s catalog', (locale) => {
  const load = async () => flatten((await localeLoaders.get(locale)!()).default)

  test('has the English keys, placeholders, symbols and product names', async () => {
    const texts = await load()
    expect(invariants(texts)).toEqual(invariants(englishTexts))
    expect([...texts].filter(([, text]) => !text.trim())).toEqual([])
  })

  test('leaves the connection test and the pasted-image warnings in English', async () => {
    // The pattern has no end anchor, so it also covers longer keys with these beginnings.
    const untranslated = (texts: Map<string, string>) =>
      [...texts].filter(([key]) =>
        /\.(test(ing)?Connection|connectionTest|clipboardImage)/.test(key),
      )
    expect(untranslated(await load())).toEqual(untranslated(englishTexts))
  })
})
