/*
 * Checks the font helpers from choosing a face to loading it: weights and toggles, local font ids,
 * the manifest loader, document preloading and the picker's list. The family, loading and picker
 * tests share one manifest, whose families differ in which slants and weights they offer. The
 * loading tests put mocks in place of the byte reader, the host or the font loader, so that they
 * can stage failures and count calls.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import type { FontManifest } from '../../contract/font-manifest'
import { LAYER_FONT_STALLED } from '../../contract/layer-fonts'
import { type LayerHost, setLayerHost } from '../../renderer/layer-host/layer-host'
import { layerDocument, layerFont, manifestFont, textLayer } from '../testing/layer-documents'
import { familyWeightInfo, resolveFace, weightOptionsFor } from './family-weights'
import { buildFontPickerOptions, filterFontOptions } from './font-picker-options'
import { localFontId, parseLocalFontId } from './local-font-id'
import { createManifestFaceLoader, manifestFontLoader } from './manifest-font-loader'
import { preloadDocumentFonts } from './preload-document-fonts'

/**
 * Mixed has unsorted upright weights and one italic, Slanted has italics only, Listed declares
 * weights without sources, and Empty has neither. The last family's Chinese display name moves it
 * to the front in the picker.
 */
const manifest: FontManifest = {
  version: '1',
  fonts: [
    manifestFont('Mixed', [700, 300, 500], [400]),
    manifestFont('Slanted', [], [400, 700]),
    { ...manifestFont('Listed', []), weights: [900, 600] },
    manifestFont('Empty', []),
    { ...manifestFont('Noto Sans SC', [400, 700]), display_name: '思源黑体' },
  ],
}
const infoOf = (family: string) => familyWeightInfo(manifest, family)!

describe('family weights', () => {
  test.each([
    ['Mixed', { regularWeight: 300, boldWeight: 700, canToggleBold: true, canToggleItalic: true }],
    ['Slanted', { normalWeights: [], canToggleBold: false, canToggleItalic: false }],
    [
      'Listed',
      { normalWeights: [600, 900], regularWeight: 600, boldWeight: 600, canToggleBold: false },
    ],
    ['Empty', { regularWeight: 400, boldWeight: 400 }],
  ])('the family %s has the expected weights and toggles', (family, expected) => {
    expect(infoOf(family)).toMatchObject(expected)
  })

  // Mixed at 600 lies midway between 500 and 700, and the lighter weight wins. Slanted answers an
  // upright request with an italic face. Empty returns the requested 650 but drops the italic,
  // since it has no italic face.
  test.each([
    ['Mixed', 600, false, { weight: 500, italic: false }],
    ['Mixed', 700, true, { weight: 400, italic: true }],
    ['Slanted', 400, false, { weight: 400, italic: true }],
    ['Empty', 650, true, { weight: 650, italic: false }],
  ])('%s at %i, italic %s, resolves to the nearest face', (family, weight, italic, face) => {
    expect(resolveFace(infoOf(family), weight, italic)).toEqual(face)
  })

  test('bold toggles only within the faces of one slant', () => {
    // The upright 300, 500 and 700 don't count here: the single italic weight leaves nothing to
    // toggle to.
    expect(weightOptionsFor(infoOf('Mixed'), true)).toMatchObject({
      weights: [400],
      canToggleBold: false,
    })
    // Upright is requested, but the weights come from the italic faces 400 and 700, which allow
    // the toggle.
    expect(weightOptionsFor(infoOf('Slanted'), false).canToggleBold).toBe(true)
  })
})

test.each([
  ['local-font:Foo%20Bar', 'Foo Bar'],
  [localFontId('😀'.repeat(128)), '😀'.repeat(128)],
  [localFontId('a'.repeat(129)), null],
  ['local-font:Foo Bar', null],
  ['local-font:%E0', null],
  [localFontId('a/b'), null],
  [localFontId('abc:def'), null],
  [localFontId('a\u200Bb'), null],
  ['Foo', null],
])('only a canonical id of a valid name is a local font id (%#)', (id, name) => {
  expect(parseLocalFontId(id)).toBe(name)
})

describe('loading', () => {
  test('a style gets the nearest file, and a file is read once even if that failed', async () => {
    const readBytes = vi.fn(async (_url: string) => null)
    const load = createManifestFaceLoader(manifest, readBytes, vi.fn())
    await load('Noto Sans SC', 'SemiBold Italic')
    await load('Noto Sans SC', 'Black')
    await load('Mixed', 'Bold Italic')
    await load('Unknown', 'Regular')
    // SemiBold Italic falls back to the upright 700, as the family has no italics, and Black needs
    // the same file, so the two share one read. Bold Italic gets Mixed's only italic, 400. The
    // unknown family causes no read.
    expect(readBytes.mock.calls).toEqual([['Noto Sans SC/700/normal'], ['Mixed/400/italic']])
  })

  test('the host gets the checksum, and its rejection is a missing face', async () => {
    const readFont = vi.fn().mockRejectedValue(new Error('checksum'))
    setLayerHost({ readFont } as unknown as LayerHost)
    // The host set here would outlast this test, so it is reset even when an assertion fails.
    onTestFinished(() => setLayerHost(null))
    expect(await manifestFontLoader(manifest, vi.fn())('Mixed', 'Light')).toBeNull()
    expect(readFont).toHaveBeenCalledWith({
      id: 'mixed',
      url: 'Mixed/300/normal',
      byteLength: 1,
      sha256: 'sha',
    })
  })

  test('a stalled file is missing at first, then delivered to each style that asked for it', async () => {
    const file = new Uint8Array(1)
    const readBytes = vi.fn().mockRejectedValueOnce(new Error(LAYER_FONT_STALLED))
    let deliver = (_: Uint8Array) => {}
    // The executor runs at once, so deliver already settles the second read before the loader is
    // created.
    readBytes.mockReturnValue(new Promise((resolve) => (deliver = resolve)))
    const onLateFace = vi.fn()
    const load = createManifestFaceLoader(manifest, readBytes, onLateFace)
    const styles = ['Bold', 'Black']
    // Mixed's heaviest upright face is 700, so Bold and Black wait for the same file.
    expect(await Promise.all(styles.map((style) => load('Mixed', style)))).toEqual([null, null])
    deliver(file)
    await expect
      .poll(() => onLateFace.mock.calls)
      .toEqual(styles.map((style) => ['Mixed', style, file]))
    // The two reads are the stalled one and its repetition; this last load adds none.
    expect([await load('Mixed', 'Bold'), readBytes.mock.calls.length]).toEqual([file, 2])
  })

  test('preloading asks once for each manifest face of texts and runs, and survives failures', async () => {
    const style_runs = [
      { start: 0, end: 1, font: layerFont(20, 800) },
      { start: 1, end: 2, font: { ...layerFont(20), family: localFontId('Foo') } },
    ]
    const nodes = [
      textLayer('a', 'ab', { style_runs }),
      textLayer('b', 'b', { font: layerFont(9, 500) }),
    ]
    // Each load rejects, yet the preload awaited below must still resolve.
    const loadFont = vi.fn().mockRejectedValue(new Error('offline'))
    await preloadDocumentFonts(manifest, layerDocument({ nodes }).document, loadFont)
    // The weights 500 and 800 go to the nearest faces, 400 and 700. The run with a local font id
    // is not in the manifest and requests nothing.
    expect(loadFont.mock.calls).toEqual([
      ['Noto Sans SC', 'Regular', ''],
      ['Noto Sans SC', 'Bold', ''],
    ])
  })
})

test('the picker lists machine families, then Chinese names, and searches label and family', () => {
  const options = buildFontPickerOptions(manifest, [manifestFont(localFontId('My Sans'), [])])
  expect(options.map(({ label, local }) => (local ? `${label}*` : label))).toEqual([
    'My Sans*',
    '思源黑体',
    'Mixed',
    'Slanted',
    'Listed',
    'Empty',
  ])
  // The query is trimmed and case is ignored. The second match comes from the family Noto Sans SC,
  // since its label doesn't contain the needle.
  expect(filterFontOptions(options, ' SANS ').map(({ label }) => label)).toEqual([
    'My Sans',
    '思源黑体',
  ])
})
