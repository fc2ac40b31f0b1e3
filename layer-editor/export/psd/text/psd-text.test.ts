/*
 * Tests how text nodes become PSD type layers: which text qualifies, where its box lies, how it is
 * justified, and what its runs and fonts are called. Most cases open a document with one text
 * layer and lay their own fields over a copy of its node. The font cases register files with the
 * shared font manager under made-up families, so they need the test fonts to be loaded first.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import type { FillPaint } from '../../../../engine/document/records/paint'
import type { NodeChanges } from '../../../../engine/document/records/scene-node'
import { styleNameForWeight } from '../../../../engine/document/text/font-style-name'
import { fontManager } from '../../../../engine/fonts/font-manager'
import { withNamedInstances } from '../../../../engine/fonts/testing/build-sfnt'
import { loadTestFonts } from '../../../../engine/fonts/testing/test-fonts'
import { colorFill, parseLayerColor } from '../../../document/layer-color'
import { layerDocument, textLayer } from '../../../testing/layer-documents'
import { openIsland } from '../../../testing/open-island'
import { psdFontFaceName, weightFromKeywords } from './psd-font-face-name'
import { canExportAsPsdText, psdTextLayer } from './psd-text-layer'
import { psdStyleRuns, psdTextStyle } from './psd-text-style'

beforeAll(loadTestFonts)

/**
 * `fields` come last, so a case can change the type or visibility and keep the parsed color.
 */
function fill(color: string, fields: Partial<FillPaint> = {}): FillPaint {
  return { ...colorFill(parseLayerColor(color)), ...fields }
}

/**
 * The fields go onto a copy of the node, not through the editor, so the graph keeps the original.
 * Callers must pass on the returned node.
 */
async function openText(fields: NodeChanges) {
  const document = layerDocument({ nodes: [textLayer('text', '秋日限定')] })
  const { editor, node } = await openIsland(document, { renderer: true })
  return { editor, node: { ...node('text'), ...fields } }
}

// A hidden fill is left out before the fills are counted. The alpha 80 is about 0.5, well below
// the opacity limit, and a single unsuitable run rules out the whole node.
test.each<[string, NodeChanges, boolean]>([
  ['a hidden second fill', { fills: [fill('#000000'), fill('#FF0000', { visible: false })] }, true],
  ['two fills', { fills: [fill('#000000'), fill('#FF0000')] }, false],
  ['no fill', { fills: [] }, false],
  ['a half-transparent fill', { fills: [fill('#00000080')] }, false],
  [
    'a gradient run',
    {
      styleRuns: [
        { start: 0, length: 1, style: { fills: [fill('#000000', { type: 'GRADIENT_LINEAR' })] } },
      ],
    },
    false,
  ],
])('whether text with %s is a type layer', async (_, fields, expected) => {
  const { node } = await openText(fields)
  expect(canExportAsPsdText(node, undefined)).toBe(expected)
})

test("a bottom-aligned box is moved along the text's own vertical axis", async () => {
  // One line of 40 in a box of 100 leaves 60 to move down. After the rotation that is toward
  // negative x, so 200 becomes 140 and y stays at -100.
  const { editor, node } = await openText({
    x: 0,
    y: 0,
    rotation: 90,
    lineHeight: 40,
    leadingTrim: 'NONE',
    textAlignVertical: 'BOTTOM',
    textAlignHorizontal: 'JUSTIFIED',
  })
  // The 300 × 100 box's top-left corner is rotated to (200, -100), and its "down" points left.
  expect(await psdTextLayer(editor, node, editor.graph)).toMatchObject({
    transform: [0, 1, -1, 0, 140, -100].map((value) => expect.closeTo(value)),
    boxBounds: [0, 0, 300, 40],
    paragraphStyle: { justification: 'justify-left' },
  })
})

// Three lines of 40 make 120. At size 20 the nominal line height is 24, so a line of 14 gets an
// allowance of 10.
test.each<[string, NodeChanges, number]>([
  ["lines beyond the node's box", { text: '一\n二\n三', lineHeight: 40 }, 120],
  ['a line whose glyphs are taller than it', { lineHeight: 14 }, 24],
])('the box grows downward to hold %s', async (_, fields, boxHeight) => {
  // Centering must not pull the taller text above the node: the expected origin is still the
  // node's own.
  const { editor, node } = await openText({ height: 14, textAlignVertical: 'CENTER', ...fields })
  expect(await psdTextLayer(editor, node, editor.graph)).toMatchObject({
    transform: [1, 0, 0, 1, node.x, node.y].map((value) => expect.closeTo(value)),
    boxBounds: [0, 0, 300, boxHeight],
  })
})

// In right-to-left text LEFT and RIGHT trade places, and justified text ends its last line on the
// right.
test.each<[string, NodeChanges['textAlignHorizontal'], string]>([
  ['שלום', 'LEFT', 'right'],
  ['שלום', 'RIGHT', 'left'],
  ['שלום', 'JUSTIFIED', 'justify-right'],
  ['标题', 'LEFT', 'left'],
])('%s with the alignment %s is aligned %s', async (text, textAlignHorizontal, justification) => {
  const { editor, node } = await openText({ text, textAlignHorizontal })
  expect(await psdTextLayer(editor, node, editor.graph)).toMatchObject({
    paragraphStyle: { justification },
  })
})

test('a line that fills its box has room for slightly wider glyphs, on its free side', async () => {
  // The line is 60 wide: two glyphs and an em space, each 20. Half a font size more makes 70, and
  // as the text is aligned right, the extra 10 goes to the left, moving x from 50 to 40.
  const { editor, node } = await openText({
    text: '九\t枚',
    x: 50,
    width: 60,
    textAlignHorizontal: 'RIGHT',
  })
  expect(await psdTextLayer(editor, node, editor.graph)).toMatchObject({
    text: '九\u2003枚',
    transform: [1, 0, 0, 1, 40, node.y],
    boxBounds: [0, 0, 70, expect.any(Number)],
  })
})

test('runs take what they leave unset from the node, and end with the text', async () => {
  // The text has four characters, so the first run reaches past its end and the second lies wholly
  // beyond it.
  const style = { fontSize: 40, textDecoration: 'UNDERLINE' as const, fills: [fill('#FF8000')] }
  const { node } = await openText({
    letterSpacing: 2,
    lineHeight: null,
    styleRuns: [
      { start: 1, length: 9, style },
      { start: 20, length: 2, style },
    ],
  })
  // The uncovered first character becomes a piece of its own, the run of 9 is cut to 3, and the
  // run at 20 disappears. With no line height set, the leading follows the font size.
  expect(await psdStyleRuns(node)).toMatchObject([
    { length: 1, style: { fontSize: 20, leading: 24, tracking: 100, underline: false } },
    {
      length: 3,
      style: { leading: 48, tracking: 50, underline: true, fillColor: { r: 255, g: 128, b: 0 } },
    },
  ])
})

describe('font names', () => {
  // A function, because this block's body runs before `beforeAll` has loaded the font.
  const inter = () => fontManager.loadedData('Inter', 'Regular')!

  test('an unavailable font is named by its family, with faux styles', async () => {
    // No file is found for this family, so the style falls back to the requested values. 600 is
    // the lowest weight that counts as bold.
    const { node } = await openText({ fontFamily: 'Lost', fontWeight: 600, italic: true })
    expect(await psdTextStyle(node)).toMatchObject({
      font: { name: 'Lost' },
      fauxBold: true,
      fauxItalic: true,
    })
  })

  test('a static upright file gets faux italic but never faux bold', async () => {
    // An upright regular file is registered under a bold italic style. The missing slant is
    // noticed from the file's names, while faux bold is ruled out because the file has no weight
    // axis.
    fontManager.markLoaded('Static', 'Bold Italic', inter())
    expect(await psdFontFaceName('Static', 700, true)).toEqual({
      name: 'Inter-Regular',
      fauxBold: false,
      fauxItalic: true,
    })
  })

  // Weight 500 is nearer to 400 than to 700, 600 is a tie that the heavier instance wins, and 700
  // finds nothing above 500, so only that case needs faux bold.
  test.each([
    [{ Regular: 400, Bold: 700 }, 500, 'Flex-Regular', false],
    [{ Medium: 500, 'Extra Bold': 700 }, 600, 'Flex-ExtraBold', false],
    [{ Light: 300, Medium: 500 }, 700, 'Flex-Medium', true],
  ])('of the instances %o, weight %i is %s', async (instances, weight, name, fauxBold) => {
    // The style must be the one that `psdFontFaceName` derives from the weight, or the file isn't
    // found. Using the expected name as the family keeps the cases apart in the font manager.
    fontManager.markLoaded(
      name,
      styleNameForWeight(weight, false),
      withNamedInstances(inter(), 'Flex', instances),
    )
    expect(await psdFontFaceName(name, weight, false)).toEqual({
      name,
      fauxBold,
      fauxItalic: false,
    })
  })

  // These depend on the order of the patterns: with the shorter keywords first, "ExtraBold" would
  // give 700 and "DemiLight" 300.
  test.each([
    ['Noto Sans SC ExtraBold', 800],
    ['Demi-Bold', 600],
    ['DemiLight', 350],
    ['Condensed', undefined],
  ])('%j has the weight %s', (text, weight) => {
    expect(weightFromKeywords(text)).toBe(weight)
  })
})
