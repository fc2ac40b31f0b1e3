/*
 * Checks glyph coverage, outlines and text size estimates against real faces. The faces are
 * registered in the shared font manager before the tests, and each lookup goes by exact family and
 * style.
 */
import { beforeAll, expect, test } from 'vitest'
import { createSceneNode } from '../document/records/create-scene-node'
import { nextNodeId } from '../document/records/node-id'
import { estimateTextSize } from '../layout/estimate-text-size'
import { fontManager } from './font-manager'
import { glyphCoverage, glyphOutlineRuns } from './parsed-face'
import { buildSfnt } from './testing/build-sfnt'
import { loadTestFonts } from './testing/test-fonts'

beforeAll(loadTestFonts)

test('coverage is unknown for a face that is not loaded or cannot be parsed', () => {
  // This face counts as loaded but parses to null, so its coverage is unknown rather than missing.
  fontManager.markLoaded('Broken', 'Regular', buildSfnt())
  expect(glyphCoverage('Inter', 'Regular', 'a')).toBe('has')
  expect(glyphCoverage('Inter', 'Regular', '中')).toBe('missing')
  expect(glyphCoverage('Inter', 'Black', 'a')).toBe('unknown')
  expect(glyphCoverage('Broken', 'Regular', 'a')).toBe('unknown')
})

test('outline runs have one glyph for each code point, with closed contours', () => {
  const runs = glyphOutlineRuns('Noto Sans SC', 'Regular', '口😀\n口', 10)!
  // The emoji is one code point despite its two UTF-16 units. Characters without an outline still
  // advance the pen by 10.
  expect(runs.map((run) => run.x)).toEqual([0, 10, 20, 30])
  expect(runs.map((run) => run.commands.length > 0)).toEqual([true, false, false, true])
  expect(runs[0]?.commands.map((command) => command.type).join('')).toMatch(/^(M[LQ]+Z){2}$/)
})

test('a loaded face drives the size estimate', () => {
  const node = createSceneNode(nextNodeId, 'TEXT', {
    text: '中文排版',
    fontFamily: 'Noto Sans SC',
    fontSize: 10,
  })
  expect(estimateTextSize(node)).toEqual({ width: 40, height: 15 })
  // The height is three lines of 15, which matches 40 / 15 rounded up.
  expect(estimateTextSize(node, 15)).toEqual({ width: 15, height: 45 })
  // Each trailing line feed adds a line of 15 but no width.
  expect(estimateTextSize({ ...node, text: `${node.text}\n\n` })).toEqual({ width: 40, height: 45 })
})
