/*
 * Covers the probe on a bundled font and on small synthetic sfnt files: weight, slant, weight
 * axis, caching, and the malformed inputs that must yield the shared unsupported result.
 */
import { expect, test } from 'vitest'
import { fetchBundledFont } from './built-in/fetch-bundled-font'
import { isVariableFontFile, probeFontFile, unsupportedFontFileInfo } from './font-file-probe'
import { buildSfnt, sfntOf } from './testing/build-sfnt'

test('reads a real font once', async () => {
  const bytes = await fetchBundledFont('/Inter-SemiBold.ttf')
  expect(probeFontFile(bytes)).toMatchObject({
    format: 'sfnt',
    actualWeight: 600,
    italic: false,
    weightAxis: null,
  })
  // Identity, not equality: the second probe of the same array must come from the cache.
  expect(probeFontFile(bytes)).toBe(probeFontFile(bytes))
  expect(isVariableFontFile(bytes)).toBe(false)
})

test('reads the slant from OS/2, else from head', () => {
  // Just long enough to hold the 16-bit style flags at offset 44, where 2 is the italic bit.
  const italicHead = Buffer.alloc(46)
  italicHead.writeUInt16BE(2, 44)
  // 1001 is past the highest accepted weight class of 1000, and 0x200 is the oblique bit.
  expect(probeFontFile(buildSfnt({ weight: 1001, fsSelection: 0x200 }))).toMatchObject({
    actualWeight: null,
    italic: true,
  })
  expect(probeFontFile(sfntOf({ head: italicHead })).italic).toBe(true)
  // An OS/2 table without slant bits overrules the italic flag in head.
  expect(probeFontFile(sfntOf({ head: italicHead, 'OS/2': Buffer.alloc(64) })).italic).toBe(false)
  expect(probeFontFile(sfntOf({ name: Buffer.alloc(4) })).italic).toBeNull()
})

test('reads the weight axis and the instances within it', () => {
  // Minimum, default and maximum, then the instances. 950 lies outside the axis and the second 700
  // is a repeat, so 100 and 700 remain.
  const bytes = buildSfnt({ weightAxis: [100, 400, 900, 700, 950, 100, 700] })
  expect(probeFontFile(bytes)).toMatchObject({
    weightAxis: { min: 100, defaultValue: 400, max: 900 },
    weightInstances: [100, 700],
  })
  expect(isVariableFontFile(bytes)).toBe(true)
  // The second directory record starts at 12 + 16 = 28, so its four-byte tag is complete at 32
  // bytes but not at 31.
  expect(isVariableFontFile(bytes.subarray(0, 32))).toBe(true)
  expect(isVariableFontFile(bytes.subarray(0, 31))).toBe(false)
})

test.each([
  ['no bytes', null],
  ['an empty file', new Uint8Array()],
  ['WOFF2', Buffer.concat([Buffer.from('wOF2'), buildSfnt().subarray(4)])],
  ['a table beyond the file', buildSfnt().subarray(0, -1)],
  ['a short OS/2 table', sfntOf({ 'OS/2': Buffer.alloc(63), name: Buffer.alloc(8) })],
  ['an inverted axis', buildSfnt({ weightAxis: [500, 400, 900] })],
])('%s is unsupported', (_name, bytes) => {
  expect(probeFontFile(bytes)).toBe(unsupportedFontFileInfo)
})
