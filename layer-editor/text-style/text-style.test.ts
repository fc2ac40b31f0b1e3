/*
 * Checks the text style helpers with small texts whose offsets can be counted by hand. Nodes come
 * from the `textNode` fixture, and some expectations rest on its defaults, such as font size 40.
 * The tests share no mutable state and can run in any order.
 */
import { describe, expect, test } from 'vitest'
import type { NodeChanges } from '../../engine/document/records/scene-node'
import type { RunStyle } from '../../engine/document/records/text-style'
import { textNode } from '../../engine/render/text/testing/text-fixture'
import { localFontId } from '../fonts/local-font-id'
import { manifestFont } from '../testing/layer-documents'
import { buildTextStyleChange, withScaledLineHeights } from './build-text-style-change'
import { describeFontState } from './font-state'
import { hexToHsv, hsvToHex, parseHexInput } from './picker-color'
import { shiftStyleRuns } from './shift-style-runs'
import { selectedCharacterIndices, type TextRange } from './text-range'
import { textStyleSummary } from './text-style-summary'

/**
 * Italic is only a marker for cases that test positions and not styles.
 */
const run = (start: number, length: number, style: RunStyle = { italic: true }) => ({
  start,
  length,
  style,
})

// Ranges are clamped and line breaks skipped. Without a character in the range, the search goes
// outward from its start and tries the right side before the left at each distance.
test.each<[string, TextRange, number[]]>([
  ['a\r\nb', [-1, 9], [0, 3]],
  ['a\nb', [1, 2], [0]],
  ['\nb', [0, 1], [1]],
  ['ab', [2, 2], [1]],
  ['\n\n', [0, 2], []],
])('%j over %j stands for the characters %j', (text, range, indices) => {
  expect(selectedCharacterIndices(text, range)).toEqual(indices)
})

test('a summary is mixed only where the characters differ', () => {
  // The run repeats the fixture's weight but not its size, so only the size is mixed.
  const node = textNode('abc', { styleRuns: [run(1, 2, { fontSize: 10, fontWeight: 400 })] })
  expect(textStyleSummary(node, [0, 3])).toMatchObject({
    fontSize: { value: 40, mixed: true },
    fontWeight: { mixed: false },
  })
  expect(textStyleSummary(node, [1, 3]).fontSize).toEqual({ value: 10, mixed: false })
})

describe('a change of font size', () => {
  // The run covers "cd" and has the same line height ratio as the node: 12 / 10 and 24 / 20 are
  // both 1.2.
  const styleRuns = [run(3, 2, { fontSize: 10, lineHeight: 12 })]
  const resize = (
    range: TextRange,
    fontSize: number,
    wholeText: boolean,
    fields: NodeChanges = {},
  ) => {
    const node = textNode('ab\ncd', { fontSize: 20, lineHeight: 24, styleRuns, ...fields })
    return withScaledLineHeights(node, buildTextStyleChange(node, range, { fontSize }, wholeText))
  }

  test('over a line break makes a run on each side', () => {
    const style = { fontSize: 30, lineHeight: 36 }
    // Offset 2 is the line break, so no run covers it.
    expect(resize([1, 5], 30, false)).toEqual({ styleRuns: [run(1, 1, style), run(3, 2, style)] })
  })

  test("to the node's own size leaves no run", () => {
    // Removing the size leaves only the line height in the run, which is then dropped too.
    expect(resize([3, 5], 20, false)).toEqual({ styleRuns: [] })
  })

  test('of the whole text scales its line height, unless that is automatic', () => {
    expect(resize([0, 5], 40, true)).toEqual({ fontSize: 40, lineHeight: 48, styleRuns: [] })
    // A null line height makes the ratio 0, and 0 × 40 is 0.
    expect(resize([0, 5], 40, true, { lineHeight: null }).lineHeight).toBe(0)
  })
})

test.each([
  ['abCDe', 'xxabCDe', [run(4, 2)]],
  ['abCDe', 'CDe', [run(0, 2)]],
  ['abCDe', 'abCxDe', [run(2, 3)]],
  ['abCDe', 'abCDe!', [run(2, 2)]],
  ['abCDe', '', []],
  ['ab😀e', 'ab😁e', []],
])('from %j to %j, a run stays on its characters', (before, after, runs) => {
  // The run starts on "CD". Text inserted before it moves it, text inserted inside lengthens it,
  // and text added right after it leaves it alone. The two emoji share their first code unit, but
  // the pair is replaced as a whole, so no half of it keeps the run.
  expect(shiftStyleRuns([run(2, 2)], before, after)).toEqual(runs)
})

test.each([
  ['Sans', 400, false, 400, ''],
  ['Sans', 500, false, 400, '当前字体按字重 400 显示，原字重 500 已保留。'],
  [localFontId('Mine'), 400, false, 400, '本地字体未启用，当前使用替代字体预览。'],
  [localFontId('Gone'), 400, true, 400, '此本地字体暂不可用，当前使用替代字体预览。'],
  [localFontId('Mine'), 500, true, 500, '原字重 500 已保留，可在下方选择已验证的可用字重。'],
])(
  'the font state of %s at %i',
  (fontFamily, fontWeight, localFontsEnabled, displayedWeight, fontHint) => {
    // "Gone" is left out of the manifest, so it has no weights to choose from. "Mine" offers only
    // 400, which makes 500 a weight that is kept but unavailable.
    const fonts = [manifestFont('Sans', [400, 700]), manifestFont(localFontId('Mine'), [400])]
    const summary = textStyleSummary(textNode('a', { fontFamily, fontWeight }), [0, 1])
    expect(
      describeFontState(
        summary,
        { version: '', fonts },
        { localFontsEnabled, resolvingLocalFamily: '' },
      ),
    ).toMatchObject({ displayedWeight, fontHint })
  },
)

test('colors round-trip through HSV', () => {
  expect([hsvToHex(0, 1, 1), hsvToHex(120, 0.5, 0.5)]).toEqual(['#FF0000', '#408040'])
  // The step samples about four thousand colors across the whole range instead of trying all 16.7
  // million.
  for (let value = 0; value < 0x1000000; value += 4099) {
    const hex = `#${value.toString(16).padStart(6, '0').toUpperCase()}`
    const { h, s, v } = hexToHsv(hex)
    expect(hsvToHex(h, s, v)).toBe(hex)
  }
})

test('typed colors have three or six digits', () => {
  // Short colors double each digit, so "f0a" becomes "FF00AA"; five digits or a second "#" give
  // null.
  expect([' f0a ', '#a1b2c3', '#12345', '##123'].map(parseHexInput)).toEqual([
    '#FF00AA',
    '#A1B2C3',
    null,
    null,
  ])
})
