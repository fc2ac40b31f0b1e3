/*
 * Checks which text can be outlined without shaping and where the laid-out glyphs land. At font
 * size 10 the Chinese characters advance by 10 and lines are 12 high.
 */
import { beforeAll, expect, test } from 'vitest'
import type { NodeChanges } from '../../../document/records/scene-node'
import { loadTestFonts } from '../../../fonts/testing/test-fonts'
import { textNode } from '../testing/text-fixture'
import { layoutTextGlyphs } from './layout-text-glyphs'
import { textOutlineSupport } from './text-outline-support'

beforeAll(loadTestFonts)

function positions(text: string, fields: NodeChanges, baselines?: number[]) {
  return layoutTextGlyphs(textNode(text, { fontSize: 10, ...fields }), baselines)?.glyphs.map(
    ({ x, y }) => [x, y],
  )
}

test.each<[NodeChanges, string | undefined]>([
  [{ text: 'a\n中' }, undefined],
  [{ type: 'FRAME' }, 'not-text'],
  [{ text: '' }, 'empty-text'],
  [{ text: 'aש' }, 'complex-script'],
  [{ styleRuns: [{ start: 0, length: 1, style: { fontWeight: 900 } }] }, 'missing-font'],
  [{ text: '😀' }, 'missing-glyph'],
])('outline support of %j', (fields, reason) => {
  expect(textOutlineSupport(textNode('a', fields))).toEqual({ supported: !reason, reason })
})

test('lines sit on the bottom of their boxes unless baselines are given', () => {
  const fields = {
    width: 100,
    height: 56,
    textAlignHorizontal: 'CENTER',
    textAlignVertical: 'BOTTOM',
  } as const
  // Three lines of 12 leave 20 of the 56 free above them, so the baselines are 32, 44 and 56; the
  // empty line yields no glyph.
  expect(positions('中\n\n中文', fields)).toEqual([
    [45, 32],
    [40, 56],
    [50, 56],
  ])
  expect(positions('中\n文', {}, [7])).toEqual([
    [0, 7],
    [0, 24],
  ])
})

test('styled text wraps after whitespace, else before the overflowing character', () => {
  // An empty style is enough to select wrapping by summed advances. The first break follows the
  // space; then two characters fill 20 of 25 and a third would reach 30.
  const fields = { width: 25, styleRuns: [{ start: 0, length: 1, style: {} }] }
  expect(positions('中 文文文', fields)?.map(([, y]) => y)).toEqual([12, 12, 24, 24, 36])
})
