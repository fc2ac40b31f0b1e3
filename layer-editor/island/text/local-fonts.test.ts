/*
 * Tests machine fonts from the switch in the island to the faces that `fontManager` holds.
 * `openText` replaces the browser's font query, opens an island with a single text and selects it;
 * the tests then switch machine fonts on or off and look at the store, the text and the loaded
 * data. `fontManager` is shared between islands, so a face left behind by one would be seen by the
 * next.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fontManager } from '../../../engine/fonts/font-manager'
import { localFontId } from '../../fonts/local-font-id'
import { layerDocument, layerFont, textLayer } from '../../testing/layer-documents'
import { machineFace } from '../../testing/machine-face'
import { openIsland } from '../../testing/open-island'
import { disposeIsland } from '../dispose-island'
import { selectFontFamily } from './change-font'
import { toggleLocalFonts } from './toggle-local-fonts'

const SERIF = localFontId('Serif')
const FACES = [
  machineFace('Serif'),
  machineFace('Serif', { weight: 700 }),
  machineFace('Collection', 'ttcf'),
]

afterEach(() => void vi.unstubAllGlobals())

async function openText(family: string, queryLocalFonts: unknown = async () => FACES) {
  const text = textLayer('text', 'Text', { font: { ...layerFont(20), family } })
  // Must be in place before the island opens, as one with machine fonts left on queries them at
  // the start.
  vi.stubGlobal('window', { queryLocalFonts })
  const opened = await openIsland(layerDocument({ nodes: [text] }))
  opened.editor.select(['text'])
  return opened
}

const isUsable = (style: string) => fontManager.loadedData(SERIF, style) !== null

test("the document's faces are loaded while machine fonts are on, also those of later edits", async () => {
  const { island, editor, state } = await openText(SERIF)
  await toggleLocalFonts(island, true)
  // The text has a single weight, so the family's bold face isn't loaded.
  expect([isUsable('Regular'), isUsable('Bold')]).toEqual([true, false])
  // Loading faces is no edit and leaves nothing to save.
  expect(state().saveState).toBe('saved')

  // The family has no 800, so this run resolves to the 700 face.
  editor.updateNode('text', { styleRuns: [{ start: 0, length: 1, style: { fontWeight: 800 } }] })
  // The load starts from a store subscription, so there is no promise to await here.
  await expect.poll(() => isUsable('Bold')).toBe(true)

  await toggleLocalFonts(island, false)
  expect(isUsable('Regular')).toBe(false)
  await toggleLocalFonts(island, true)
  expect(isUsable('Bold')).toBe(true)
  await disposeIsland(island)
  expect(isUsable('Bold')).toBe(false)
})

test('machine fonts that were left on are back in the next session', async () => {
  const storage = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => storage.set(key, value),
  })
  // The second pass opens with the stored `true` of the first, so it also shows that switching off
  // overwrites the setting.
  for (const [switchedOn, expected] of [
    [true, true],
    [false, false],
  ] as const) {
    const { island } = await openText(SERIF)
    await toggleLocalFonts(island, switchedOn)
    await disposeIsland(island)
    // Disposal has to free the face, or the check after reopening would pass without a new load.
    expect(isUsable('Regular')).toBe(false)

    const reopened = await openText(SERIF)
    await reopened.island.localFontsLoad
    expect([reopened.state().localFontsEnabled, isUsable('Regular')]).toEqual([expected, expected])
    await disposeIsland(reopened.island)
  }
})

test('a family without a usable file leaves the text unchanged', async () => {
  const { island, state, node } = await openText('Inter')
  await toggleLocalFonts(island, true)
  await selectFontFamily(island, localFontId('Collection'))
  expect(state()).toMatchObject({
    noticeText: '暂时无法使用本地字体“Collection”，请选择其他字体。',
    resolvingLocalFamily: '',
  })
  expect(node('text').fontFamily).toBe('Inter')
})

test('switching off cancels a pending font change and a pending listing', async () => {
  const { island, state, node } = await openText('Inter')
  await toggleLocalFonts(island, true)
  // The three calls start in this order without waiting, so the switch-off meets a family being
  // resolved and a listing under way.
  await Promise.all([
    selectFontFamily(island, SERIF),
    toggleLocalFonts(island, true),
    toggleLocalFonts(island, false),
  ])
  expect(state()).toMatchObject({ localFontsEnabled: false, localFontEntries: [], noticeText: '' })
  expect(node('text').fontFamily).toBe('Inter')
})

// A null query is a browser without the feature. An empty list is reported too, but leaves machine
// fonts on.
test.each([
  { query: null, text: '当前浏览器不支持读取本机字体', enabled: false },
  { query: () => Promise.reject(new Error()), text: '未获得本机字体访问权限', enabled: false },
  { query: async () => [], text: '没有读取到可用的本机字体', enabled: true },
])('reports $text', async ({ query, text, enabled }) => {
  const { island, state, onNotify } = await openText('Inter', query)
  await toggleLocalFonts(island, true)
  expect(onNotify).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(text), 'error')
  expect(state()).toMatchObject({ localFontsEnabled: enabled, localFontsLoading: false })
})
