/*
 * Runs the real resolver and service code against a scripted fetch hook, with `true` telling the
 * resolver that it is inside a page. The hook answers like the Google service and records its
 * calls, so the tests can check both the results and the number of requests. The last two tests
 * call the pure selection functions directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chooseFontFiles, subsetsForCharacters } from './web-font-request'
import { WebFontResolver } from './web-font-resolver'

const globalFetch = vi.fn()
beforeEach(() => void vi.stubGlobal('fetch', globalFetch))
// Web font traffic must go through the hook, so a call to the global fetch fails the test. The
// stub is removed first, so that a failed expectation cannot leave it in place.
afterEach(() => {
  vi.unstubAllGlobals()
  expect(globalFetch).not.toHaveBeenCalled()
})

/** Fakes the Google service with two families. Every other request gets a 404. */
function scriptedService() {
  // The names are out of alphabetical order, so the listing test also proves the sorting.
  const familyMetadataList = ['Roboto', 'Abel'].map((family) => ({
    family,
    axes: [],
    subsets: ['latin'],
    fonts: { 700: {} },
  }))
  return vi.fn(async (url: string, init?: RequestInit) => {
    if (url.endsWith('/metadata/fonts')) return Response.json({ familyMetadataList })
    // The body is the URL itself, which lets a test tell which file it received.
    if (url.startsWith('https://files.test/')) return new Response(url)
    if (!url.includes('googleapis.com/css2')) return new Response(null, { status: 404 })
    // The service picks the format by user agent.
    const isModern = new Headers(init?.headers).get('user-agent')?.includes('Chrome')
    // Each value closes the `url(` that the template below opens.
    const source = isModern ? `a.woff2) format('woff2')` : `a.ttf) format('truetype')`
    return new Response(
      `@font-face { font-family: Roboto; font-weight: 700; src: url(https://files.test/${source}; }`,
    )
  })
}

function setUp() {
  const resolver = new WebFontResolver(true)
  const service = scriptedService()
  resolver.setRemoteFetch(service)
  const requests = (part: string) => service.mock.calls.filter(([url]) => url.includes(part))
  return { resolver, requests }
}

test('a page without a fetch hook sends nothing', async () => {
  const resolver = new WebFontResolver(true)
  resolver.preloadFamilies()
  expect(await resolver.listFamilies('google')).toEqual([])
  expect(await resolver.fetchFont(['Roboto'], 'Bold')).toEqual([])
})

test('lists families, and a failing provider lists none', async () => {
  const { resolver } = setUp()
  expect(await resolver.listFamilies('google')).toEqual(['Abel', 'Roboto'])
  expect(await resolver.listFamilies('fontsource')).toEqual([])
})

// Both texts reduce to "ab", so the second call joins the request that is in flight. The single
// file request also shows that the WOFF2 variant of the same face is not downloaded.
test('equal requests share one download of the TrueType subset', async () => {
  const { resolver, requests } = setUp()
  const results = await Promise.all(
    ['ba', 'aab'].map((text) => resolver.fetchFont(['Roboto 12pt', 'Roboto'], 'Bold', text)),
  )
  expect(results.flat().map((file) => new TextDecoder().decode(file))).toEqual(
    Array(2).fill('https://files.test/a.ttf'),
  )
  expect(requests('files.test')).toHaveLength(1)
  expect(requests('text=ab')).not.toEqual([])
})

test('a request that found nothing is repeated only after the settings change', async () => {
  // Only file downloads fail at first, while the catalog and the style sheet keep working. The
  // empty result puts the request key among the failed ones, so the second call returns nothing
  // although the service is up again. `setEnabled` clears those keys.
  const resolver = new WebFontResolver(true)
  const service = scriptedService()
  let isUp = false
  resolver.setRemoteFetch(async (url, init) =>
    isUp || !url.includes('files.test') ? service(url, init) : new Response(null, { status: 503 }),
  )
  expect(await resolver.fetchFont(['Roboto'], 'Bold')).toEqual([])
  isUp = true
  expect(await resolver.fetchFont(['Roboto'], 'Bold')).toEqual([])
  resolver.setEnabled({ google: true })
  expect(await resolver.fetchFont(['Roboto'], 'Bold')).toHaveLength(1)
})

// The first face has no URL, so its priority of -1 does not count and 0 is the best. That rules
// out `c.ttf` with 1, and the fourth face repeats the file of the second.
test('chooses the best format of each face of the best priority', () => {
  const source = (url: string) => ({ url, format: url.split('.')[1] })
  const files = chooseFontFiles([
    { src: [{ name: 'Installed' }], meta: { priority: -1 } },
    { src: [source('a.woff2'), source('a.truetype')] },
    { src: [source('b.woff'), source('b.woff2')] },
    { src: [source('a.truetype')] },
    { src: [source('c.ttf')], meta: { priority: 1 } },
  ])
  expect(files.map((file) => file.url)).toEqual(['a.truetype', 'b.woff2'])
})

test('adds the subsets of the scripts in use', () => {
  // The first seven entries are the default subsets. The kana rule comes before the Han rule, so
  // "japanese" leads and its repeat is dropped.
  expect(subsetsForCharacters('漢か').slice(7)).toEqual([
    'japanese',
    'chinese-simplified',
    'chinese-traditional',
  ])
})
