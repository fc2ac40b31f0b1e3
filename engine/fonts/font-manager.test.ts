/*
 * Runs the font manager against stubbed web fonts, made-up installed fonts and small synthetic
 * files. The tests follow a face from its source through selection and registration with
 * providers, and check the order of sources, subset downloads, machine fonts and fallback packs.
 * Many assertions compare arrays by identity, which shows which source supplied a face. Generated
 * files are therefore kept in variables, even where their bytes are equal.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { builtInFontFiles } from './built-in/built-in-font-files'
import { probeFontFile } from './font-file-probe'
import { FontManager } from './font-manager'
import { type LocalFontData, MachineFonts, matchMachineFace } from './machine-fonts'
import type { FontProvider } from './provider-registry'
import { buildSfnt } from './testing/build-sfnt'
import { WebFontResolver } from './web/web-font-resolver'

/**
 * A family name with the machine-font prefix, which the manager serves only while local fonts are
 * enabled.
 */
const MACHINE = 'local-font:Mine'

/**
 * By default the web supplies no files and no installed fonts are passed in, so a test has to set
 * up the source it wants to succeed. Warnings are silenced but recorded.
 */
function setUp(installed?: LocalFontData[]) {
  const webFonts = new WebFontResolver()
  const fetchFont = vi.spyOn(webFonts, 'fetchFont').mockResolvedValue([])
  // Both providers list Roboto and Inter, so the family listing has duplicates to merge, and one
  // further name shows which provider was asked.
  vi.spyOn(webFonts, 'listFamilies').mockImplementation(async (provider) => [
    'Roboto',
    'Inter',
    `Only ${provider}`,
  ])
  const manager = new FontManager(new MachineFonts(installed && (async () => installed)), webFonts)
  return { manager, fetchFont, warn: vi.spyOn(console, 'warn').mockImplementation(() => {}) }
}

/**
 * The mock returns undefined, which the manager takes as accepted; null is what stands for a
 * rejected face.
 */
function attachProvider(manager: FontManager) {
  const provider = { registerFont: vi.fn<FontProvider['registerFont']>() }
  manager.attachProvider(null, provider)
  return provider
}

/**
 * The default bytes are built anew on each call, so two installed fonts do not share an array.
 */
function installedFont(family: string, style: string, bytes = buildSfnt()): LocalFontData {
  return {
    family,
    style,
    fullName: '',
    postscriptName: '',
    blob: async () => new Blob([new Uint8Array(bytes)]),
  }
}

afterEach(() => vi.restoreAllMocks())

describe('loading', () => {
  test('every built-in face loads with its weight, and once for concurrent callers', async () => {
    const { manager, warn } = setUp()
    const keys = Object.keys(builtInFontFiles).map((key) => key.split('|') as [string, string])
    // The first call relies on the default style and runs alongside an explicit request for the
    // same face, so both must end up with one array.
    const [again, ...faces] = await Promise.all([
      manager.loadFont('Inter'),
      ...keys.map((key) => manager.loadFont(...key)),
    ])
    expect(faces.map((face) => probeFontFile(face).actualWeight)).toEqual([
      400, 500, 600, 700, 800, 400,
    ])
    expect(again).toBe(faces[0])
    // Inter has no built-in Light face and the web stub returns nothing, so no other weight is
    // passed off as Light.
    expect(await manager.loadFont('Inter', 'Light')).toBeNull()
    expect(warn).not.toHaveBeenCalled()
  })

  test('the host comes first, and a failing source yields to the next with a warning', async () => {
    const { manager, fetchFont, warn } = setUp()
    const [hosted, downloaded] = [buildSfnt(), buildSfnt()]
    const error = new Error('broken')
    // Inter is built in as well, so getting the hosted array proves that the host is asked first.
    // Any other family makes the loader reject.
    manager.setHostFontLoader(async (family) =>
      family === 'Inter' ? hosted : Promise.reject(error),
    )
    manager.setDownloadedFontCache({
      read: () => Promise.reject(error),
      write: () => Promise.reject(error),
    })
    fetchFont.mockResolvedValue([downloaded])

    expect(await manager.loadFont('Inter')).toBe(hosted)
    expect(await manager.loadFont('Roboto Variable', 'Bold')).toBe(downloaded)
    // The name without its "Variable" suffix is sent along as a second family to look for.
    expect(fetchFont).toHaveBeenCalledExactlyOnceWith(['Roboto Variable', 'Roboto'], 'Bold', '')
    // Three sources fail in turn, yet the download is still returned; even a failed cache write
    // costs no more than a warning.
    expect(warn.mock.calls).toEqual([
      ['Host fallback font load failed for "Roboto Variable" Bold:', error],
      ['Downloaded font cache read failed for "Roboto Variable" Bold:', error],
      ['Downloaded font cache write failed for "Roboto Variable" Bold:', error],
    ])
  })

  test('a web font subset is downloaded again for new characters and keeps its older files', async () => {
    const { manager, fetchFont } = setUp()
    const [first, second] = [buildSfnt(), buildSfnt()]
    fetchFont.mockResolvedValueOnce([first]).mockResolvedValueOnce([second])
    // 'ba' is requested as 'ab', and 'a' is then already covered. 'c' triggers a second download
    // for the union 'abc', which also covers the last request.
    for (const characters of ['ba', 'a', 'c', 'abc'])
      await manager.loadFont('Web', 'Regular', characters)

    expect(fetchFont.mock.calls.map((call) => call[2])).toEqual(['ab', 'abc'])
    const files = manager
      .renderFamilies('Web', 'Bold')
      .map((alias) => manager.loadedDataForFamily(alias, 'Bold')[0])
    // The newest file comes first and the older one stays behind it. Asking for Bold still finds
    // them, though they were loaded as Regular.
    expect(files.map((file) => [first, second].indexOf(file!))).toEqual([1, 0])
  })
})

test('providers get each face once, whenever they attach, and a rejected face is offered again', async () => {
  const { manager } = setUp()
  const early = attachProvider(manager)
  // Rejects the first offer, made by markLoaded. The next load offers the face again and the one
  // after that does not, which makes two calls in all.
  early.registerFont.mockReturnValueOnce(null)
  const face = new Uint8Array(buildSfnt())
  manager.markLoaded('A', 'Regular', face)
  // Three bytes are no usable font: the generation does not rise and no provider is offered the
  // face.
  manager.markLoaded('Tiny', 'Regular', new Uint8Array(3))
  expect(manager.generation()).toBe(1)
  await manager.loadFont('A')
  await manager.loadFont('A')
  const alias = manager.renderFamily('A', 'Bold')
  expect(early.registerFont.mock.calls.map((call) => call[1])).toEqual([alias, alias])

  const late = attachProvider(manager)
  expect(late.registerFont.mock.calls.map((call) => call[1])).toEqual([alias])
  // The provider gets the face's own buffer, not a copy.
  expect(late.registerFont.mock.calls[0]?.[0]).toBe(face.buffer)
  expect(manager.generation()).toBe(4)
  manager.detachProvider(late)
  // With the latest provider gone, the earlier one is current again.
  expect(manager.provider()).toBe(early)
  expect(manager.renderFamilies('Unknown', 'Bold')).toEqual(['Unknown'])
})

// Bold is 700, so Medium at 500 and Black at 900 are both 200 away and the earlier one wins. In
// the second case an upright 300 beats an italic face for Regular. In the third, the face named
// Odd wins for Black because its weight class is 900.
test.each([
  [
    'the earlier of two equally near faces',
    'Bold',
    { Medium: { weight: 500 }, Black: { weight: 900 } },
    'Medium',
  ],
  [
    'slant before weight',
    'Regular',
    { Italic: { fsSelection: 1 }, Light: { weight: 300 } },
    'Light',
  ],
  [
    'the weight class over the name',
    'Black',
    { Bold: { weight: 700 }, Odd: { weight: 900 } },
    'Odd',
  ],
])('selects %s', (_name, style, faces, expected) => {
  const { manager } = setUp()
  for (const [name, options] of Object.entries(faces))
    manager.markLoaded('F', name, buildSfnt(options))
  expect(manager.selectedLoadedFace('F', style)?.key).toBe(`F|${expected}`)
})

describe('machine fonts', () => {
  test('render only if markLoaded ran while enabled, and equal bytes are kept once', async () => {
    const { manager } = setUp()
    const hostLoader = vi.fn(async () => null)
    manager.setHostFontLoader(hostLoader)
    const [face, standIn] = [buildSfnt(), buildSfnt()]
    manager.markLoaded('Hei', 'Regular', standIn)
    // Marked while local fonts are still disabled, so enabling them later does not make this face
    // render by itself.
    manager.markLoaded(MACHINE, 'Regular', face)
    expect(manager.localRenderingFamily(MACHINE)).toBe('Inter')
    manager.setCJKFallbackFamily('Hei')
    manager.setLocalFontsEnabled(true)
    // The machine face is not usable yet, so the request is answered with the CJK fallback
    // family's face.
    expect(await manager.loadFont(MACHINE)).toBe(standIn)

    const generation = manager.generation()
    // A new array with equal bytes, marked while enabled. The load below returns the array from
    // the first call, and the generation rises by just one.
    manager.markLoaded(MACHINE, 'Regular', buildSfnt())
    expect(await manager.loadFont(MACHINE, 'Bold')).toBe(face)
    expect(manager.generation()).toBe(generation + 1)

    manager.setLocalFontsEnabled(false)
    expect(manager.loadedData(MACHINE, 'Regular')).toBeNull()
    // A machine family must not be looked up through the host, even when its own face is
    // unavailable.
    expect(hostLoader).not.toHaveBeenCalled()
  })

  test('a replaced face is released', () => {
    const { manager } = setUp()
    manager.setLocalFontsEnabled(true)
    manager.markLoaded(MACHINE, 'Regular', buildSfnt())
    const oldAlias = manager.renderFamily(MACHINE, 'Regular')
    // The different weight makes the bytes differ, so this replaces the face instead of being
    // recognised as the same one.
    manager.markLoaded(MACHINE, 'Regular', buildSfnt({ weight: 450 }))
    expect(manager.renderFamilies(MACHINE, 'Regular')).toHaveLength(1)
    expect(manager.loadedDataForFamily(oldAlias, 'Regular')).toEqual([])
  })

  test('installed faces need access, and variable ones serve only as the CJK fallback', async () => {
    const variable = buildSfnt({ weightAxis: [100, 400, 900] })
    const { manager } = setUp([
      installedFont('Roboto', 'Bold'),
      installedFont('SimSun', 'Regular', variable),
    ])
    // SimSun is in the Windows fallback lists but not in the Linux ones, so without this the last
    // expectation could not hold.
    manager.setFallbackUserAgent('Windows NT')
    // The font is installed, but nothing has asked for access yet. Listing the families below
    // does, and the same request then succeeds.
    expect(await manager.loadFont('Roboto', 'Bold')).toBeNull()
    expect(
      (await manager.listFamilyOptions()).map(({ family, source }) => `${family}/${source}`),
    ).toEqual([
      'Inter/bundled',
      'Only fontsource/fontsource',
      'Only google/google',
      'Roboto/local',
      'SimSun/local',
    ])
    expect(await manager.loadFont('Roboto', 'Bold')).not.toBeNull()
    // An ordinary load refuses the variable file, while the CJK fallback accepts that same file.
    expect(await manager.loadFont('SimSun')).toBeNull()
    expect(await manager.ensureCJKFallback()).toEqual(['SimSun'])
  })

  // SemiBold and Demi Bold are the same weight under two names. Bold must match neither the
  // oblique face nor the Demi Bold one, and without a style the upright face is preferred.
  test.each([
    ['SemiBold', 'Demi Bold'],
    ['Bold', undefined],
    [undefined, 'Demi Bold'],
  ])('the style %s matches %s', (style, expected) => {
    const faces = [installedFont('F', 'Bold Oblique'), installedFont('F', 'Demi Bold')]
    // The size suffix in the requested family is ignored, so "F 12pt" finds the faces of F.
    expect(matchMachineFace(faces, 'F 12pt', style)?.style).toBe(expected)
  })
})

test('fallback packs append local, then web families, and Arabic has the built-in face', async () => {
  const { manager, fetchFont } = setUp()
  // The last entry in the Linux list for 'cjk', so every family before it has to fail first.
  manager.setHostFontLoader(async (family) =>
    family === 'Droid Sans Fallback' ? buildSfnt() : null,
  )
  // Supplies web fonts for names such as Noto Sans SC and Noto Sans TC, and none for the Japanese,
  // Korean and Arabic families.
  fetchFont.mockImplementation(async ([family]) =>
    family?.startsWith('Noto Sans') && family.endsWith('C') ? [buildSfnt()] : [],
  )
  // The web families are absent although the stub could supply two of them. The Arabic face comes
  // from the built-in files.
  expect(Object.fromEntries(await manager.ensureFallbackPack())).toEqual({
    cjk: ['Droid Sans Fallback'],
    arabic: ['Noto Naskh Arabic'],
  })
  // The new families are appended in the order of the 'cjk-tc' remote list, behind the one found
  // earlier.
  await manager.ensureFallbackPack(['cjk-tc'], '漢')
  expect(manager.getCJKFallbackFamilies()).toEqual([
    'Droid Sans Fallback',
    'Noto Sans TC',
    'Noto Sans SC',
  ])
  // Going through the packs twice must not register a second file for a family that is already
  // loaded.
  expect(manager.renderFamilies('Droid Sans Fallback', 'Regular')).toHaveLength(1)
})
