/*
 * Checks how the answer for a text node's fonts moves from pending to ready or exhausted, and when
 * the text can be measured. The tests share one resources object, the font manager and the
 * resolution queue, so faces and settled demands from one test remain for the next. Asking for
 * readiness is what starts a load; awaiting the fixture's settling helper comes before the final
 * answer is checked.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { fontResolutionQueue } from '../../fonts/fallback/font-resolution-queue'
import { fontManager } from '../../fonts/font-manager'
import { disableWebFonts, readChineseFont } from '../../fonts/testing/test-fonts'
import { loadGraphicsLibrary } from '../library/graphics-library'
import { nodeFontReadiness } from './font-readiness'
import { measureTextNode } from './measure-text'
import { fontsSettled, textNode } from './testing/text-fixture'
import { TextResources } from './text-resources'

const onSettled = vi.fn()
let resources: TextResources
beforeAll(async () => {
  disableWebFonts()
  resources = new TextResources(await loadGraphicsLibrary())
  await resources.loadFonts(onSettled)
})

test('a missing face is requested once and its nodes are reported when it arrives', async () => {
  const nodes = [1, 2].map(() => textNode('a', { fontWeight: 700, textPicture: new Uint8Array(1) }))
  // Each node is asked about twice, yet the callback below must list each id once, so repeated
  // queries join the running demand.
  expect([...nodes, ...nodes].map((node) => nodeFontReadiness(resources, node))).toEqual(
    Array(4).fill('pending'),
  )
  expect(measureTextNode(resources, nodes[0]!)).toBeNull()
  await fontsSettled(resources, nodes[0]!)
  expect(onSettled).toHaveBeenCalledExactlyOnceWith(nodes.map((node) => node.id))
  expect(nodes.map((node) => [nodeFontReadiness(resources, node), node.textPicture])).toEqual(
    Array(2).fill(['ready', null]),
  )
})

// The missing weight ends up ready because a loaded face of the same family stands in. The emoji
// belongs to no fallback script, so no demand is left to wait for.
test.each([
  ['a style that the family lacks', 'ready', textNode('a', { fontWeight: 100 })],
  ['tabs and control characters', 'ready', textNode('a\tb\r\n\u0001\ufe0f')],
  ['a lost family', 'exhausted', textNode('a', { fontFamily: 'Lost' })],
  [
    'another spelling of a family that loaded',
    'exhausted',
    textNode('a', { fontFamily: 'inter', fontWeight: 700 }),
  ],
  ['an emoji', 'exhausted', textNode('a😀')],
])('text with %s ends up %s and can be measured', async (_name, readiness, node) => {
  await fontsSettled(resources, node)
  expect(nodeFontReadiness(resources, node)).toBe(readiness)
  expect(measureTextNode(resources, node)?.width).toBeGreaterThan(0)
})

test('missing glyphs load their script’s fallback font, and give up if it lacks them too', async () => {
  const font = await readChineseFont()
  // Only the Traditional Chinese family gets a file, so the Korean demand further down finds
  // nothing and is exhausted.
  fontManager.setHostFontLoader(async (family) => (family === 'Noto Sans CJK TC' ? font : null))
  const chinese = textNode('é😀中', { textLanguage: 'zh-Hant' })
  expect(nodeFontReadiness(resources, chinese)).toBe('pending')
  // The key holds only 4e2d, the code point of 中.
  expect(fontResolutionQueue.pendingNodeIds('coverage:cjk-tc:4e2d')).toEqual([chinese.id])
  await fontsSettled(resources, chinese)
  expect(nodeFontReadiness(resources, textNode('é中'))).toBe('ready')

  const korean = textNode('한')
  await fontsSettled(resources, korean)
  expect(nodeFontReadiness(resources, korean)).toBe('exhausted')
  expect(fontResolutionQueue.state('coverage:cjk-kr:d55c').state).toBe('exhausted')
})

test('destroying while the fonts are loading leaves them unloaded, and other renderers working', async () => {
  const other = new TextResources(resources.graphicsLibrary)
  await other.loadFonts()
  // Not awaited, so that the destruction happens while this second load is still running.
  const reloading = other.loadFonts()
  other.destroy()
  await reloading
  expect(other.fontsLoaded).toBe(false)
  expect(measureTextNode(resources, textNode('other'))?.width).toBeGreaterThan(0)
})
