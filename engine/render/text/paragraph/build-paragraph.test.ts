/*
 * Exercises paragraph building together with measuring, text pieces, font choice and the derived
 * glyph layout, all against real shaping. The text resources are created once and shared by the
 * tests. The expected numbers follow from the fixture's defaults, under which a Chinese character
 * is 40 wide and the box 400.
 */
import { beforeAll, expect, test } from 'vitest'
import type { NodeChanges } from '../../../document/records/scene-node'
import { fontManager } from '../../../fonts/font-manager'
import { buildSfnt } from '../../../fonts/testing/build-sfnt'
import { deleteAfter } from '../../library/deletion'
import { measureTextNode } from '../measure-text'
import { createTextResources, textNode } from '../testing/text-fixture'
import type { TextResources } from '../text-resources'
import { buildParagraph } from './build-paragraph'
import { deriveGlyphLayout } from './glyph-layout'
import { paragraphFont } from './paragraph-fonts'
import { paragraphText, textPieces } from './text-pieces'

let resources: TextResources
beforeAll(async () => {
  resources = await createTextResources()
})

function linesOf(text: string, fields: NodeChanges = {}) {
  return deleteAfter(buildParagraph(resources, textNode(text, fields)), (paragraph) =>
    paragraph.getLineMetrics(),
  )
}

test('measures at the node’s width, a given width or none', () => {
  const node = textNode('中文排版', { width: 100, lineHeight: 50 })
  // Two characters of 40 fit in 100, so four make two lines of 50. A given width of 130 fits
  // three, hence 120 in the next check.
  expect(measureTextNode(resources, node)).toEqual({ width: 80, height: 100 })
  expect(measureTextNode(resources, node, 130)).toEqual({ width: 120, height: 100 })
  // Automatic width ignores the node's 100 and measures without a limit, so all four characters
  // stay on one line.
  expect(measureTextNode(resources, { ...node, textAutoResize: 'WIDTH_AND_HEIGHT' })).toEqual({
    width: 160,
    height: 50,
  })
  // A lone newline makes two empty lines; their width is clamped to 0 because the library reports
  // a negative one.
  expect(measureTextNode(resources, { ...node, text: '\n' })).toEqual({ width: 0, height: 100 })
  expect(measureTextNode(resources, { ...node, text: '' })).toBeNull()
  expect(linesOf('中', { fontSize: 0, fontFamily: '' })[0]?.width).toBe(14)
})

test.each<[NodeChanges, number]>([
  [{ textAlignHorizontal: 'RIGHT' }, 360],
  [{ textAlignHorizontal: 'RIGHT', textDirection: 'RTL' }, 0],
  [{ textAlignHorizontal: 'LEFT', textDirection: 'RTL' }, 360],
  [{ textAlignHorizontal: 'CENTER', textAutoResize: 'WIDTH_AND_HEIGHT' }, 180],
])('with %j the line starts at %d', (fields, left) => {
  // With RTL text the sides swap: RIGHT starts at 0 and LEFT at 400 - 40 = 360. Centering leaves
  // half of that free width, 180.
  expect(linesOf('中', fields)[0]?.left).toBeCloseTo(left, 1)
})

test.each<[NodeChanges, number]>([
  [{ height: 50 }, 2],
  [{ height: 50, maxLines: 3 }, 3],
  [{ height: 0 }, 4],
])('truncation with %j leaves %d lines', (fields, count) => {
  // The text has four hard lines. An explicit maxLines wins over the count that the height allows,
  // and a height of 0 sets no limit.
  expect(linesOf('a\nb\nc\nd', { fontSize: 20, textTruncation: 'ENDING', ...fields })).toHaveLength(
    count,
  )
})

test.each<[NodeChanges, number]>([
  [{}, 1],
  [{ layoutGrow: 1 }, 2],
  [{ layoutAlignSelf: 'STRETCH' }, 2],
  [{ layoutGrow: 1, figmaDerivedLayout: {} }, 1],
])('text of automatic width in a narrow box with %j has %d lines', (fields, count) => {
  // Only two of the four characters fit in 100, so a second line shows that the layout fields made
  // the text wrap despite its automatic width.
  const box = { width: 100, textAutoResize: 'WIDTH_AND_HEIGHT' } as const
  expect(linesOf('中文排版', { ...box, ...fields })).toHaveLength(count)
})

test('a tab is wider than a space', () => {
  const widthOf = (text: string) => measureTextNode(resources, textNode(text))!.width
  // The other string holds two spaces, so one tab has to be wider than both together.
  expect(widthOf('中\t文')).toBeGreaterThan(widthOf('中  文'))
})

test('the text case ignores style runs, and overlapping runs repeat no text', () => {
  // The runs overlap at offset 4 and the second reaches past the end of the text. The first starts
  // inside "hello", which must not capitalize a letter there.
  const styleRuns = [
    { start: 2, length: 3, style: {} },
    { start: 4, length: 20, style: {} },
  ]
  expect(paragraphText(textNode('hello wORLD', { textCase: 'TITLE', styleRuns }))).toBe(
    'Hello World',
  )
  // Pieces are cut by source offsets, two characters each, although uppercasing ß makes them three
  // long. The run starting at 4 lies past the end and adds no piece.
  const pieces = textPieces(textNode('aßaß', { textCase: 'UPPER', styleRuns }))
  expect(pieces.map(({ text }) => text)).toEqual(['ASS', 'ASS'])
  // An apostrophe does not start a new word, so the letter after it stays lowercase.
  expect(paragraphText(textNode("it's 5 o'clock", { textCase: 'TITLE' }))).toBe("It's 5 O'clock")
})

test('asks a static face for its own weight and a variable face for an axis value', () => {
  const bold = textNode('', { fontWeight: 700, fontVariations: [{ axis: 'wght', value: 1 }] })
  expect(paragraphFont(bold)).toMatchObject({ weight: 400, variations: [] })
  fontManager.markLoaded('Variable', 'Regular', buildSfnt({ weightAxis: [100, 400, 650] }))
  // The weight of 700 is limited to the axis end of 650, and it takes precedence over the node's
  // own wght value of 1.
  expect(paragraphFont({ ...bold, fontFamily: 'Variable' }).variations).toEqual([
    { axis: 'wght', value: 650 },
  ])
})

test('the derived glyph layout counts UTF-16 units and keeps empty lines', async () => {
  const layout = (await deriveGlyphLayout(textNode('中文\n\n𠮷字')))!
  // The third character is a surrogate pair occupying units 4 and 5, so the last one starts at 6.
  expect(layout.glyphs.map((glyph) => glyph.firstCharacter)).toEqual([0, 1, 4, 6])
  // Seven units give eight entries, the last being the end of the text. Both halves of the
  // surrogate pair map to 0.
  expect(layout.logicalIndexToCharacterOffsetMap.map(Math.round)).toEqual([
    0, 40, 80, 80, 0, 0, 40, 80,
  ])
  expect(layout.baselines.map((line) => line.firstCharacter)).toEqual([0, 3, 4])
  // A precision of -0.2 allows a difference of about 0.79, which is 10 to the power 0.2, halved.
  expect(layout.glyphs[3]?.y).toBeCloseTo(layout.baselines[2]!.position.y, -0.2)
})
