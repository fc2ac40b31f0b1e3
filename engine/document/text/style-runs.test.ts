/*
 * Tests the run operations against a simpler model, then pins down merging and toggling with fixed
 * cases. The random test applies each edit both to the runs and to a list with one style per
 * character, and compares the two after every step.
 */
import { expect, test } from 'vitest'
import type { RunStyle, StyleRun } from '../records/text-style'
import { seededRandom } from '../testing/seeded-random'
import { replaceInStyleRuns } from './replace-in-style-runs'
import {
  applyStyleToRange,
  deleteFromStyleRuns,
  insertIntoStyleRuns,
  removeStyleFromRange,
  styleAtOffset,
} from './style-runs'
import { toggleBoldInRuns, toggleDecorationInRuns, toggleItalicInRuns } from './toggle-style'

const run = (start: number, length: number, style: RunStyle): StyleRun => ({ start, length, style })
const BOLD = { fontWeight: 700 }

test('runs agree with a plain list of one style per character under random edits', () => {
  // The fixed seed makes a failure repeat with the same edits.
  const random = seededRandom(7)
  let runs: StyleRun[] = []
  let characters: RunStyle[] = Array.from({ length: 20 }, () => ({}))
  for (let step = 0; step < 2000; step++) {
    const { length } = characters
    const start = random.int(0, length)
    // Ranges span at most six characters and may be empty, also at the very end of the text.
    const end = random.int(start, Math.min(length, start + 6))
    const restyle = (change: (style: RunStyle) => RunStyle) => {
      characters = characters.map((style, index) =>
        index >= start && index < end ? change(style) : style,
      )
    }
    const edit = random.pick(['apply', 'remove', 'insert', 'delete', 'replace'])
    if (edit === 'apply') {
      const added = random.pick<RunStyle>([
        BOLD,
        { italic: true },
        { fontSize: 9 },
        { fontSize: 20 },
      ])
      runs = applyStyleToRange(runs, start, end, added, length)
      restyle((style) => ({ ...style, ...added }))
    } else if (edit === 'remove') {
      runs = removeStyleFromRange(runs, start, end, ['fontWeight', 'fontSize'], length)
      restyle(({ italic }) => (italic ? { italic } : {}))
    } else if (edit === 'insert') {
      // Mirrors the insertion rule: at either edge of a run, new characters stay unstyled, even
      // between two touching runs.
      const isInsideRun = runs.some(
        (other) => other.start < start && start < other.start + other.length,
      )
      const style = isInsideRun ? characters[start]! : {}
      runs = insertIntoStyleRuns(runs, start, 2)
      // An empty range also lands here when "replace" was picked, because without replaced
      // characters there is no style to take over. Deleting nothing changes nothing.
      characters.splice(start, 0, style, style)
    } else if (edit === 'delete' || start === end) {
      runs = deleteFromStyleRuns(runs, start, end - start)
      characters.splice(start, end - start)
    } else {
      const edited = { styleRuns: runs, replacement: null }
      runs = replaceInStyleRuns(edited, start, end, 2).styleRuns
      // Both new characters take the style of the first one replaced, so it must be read before
      // the splice.
      const style = characters[start]!
      characters.splice(start, end - start, style, style)
    }
    expect(characters.map((_, index) => styleAtOffset(runs, index))).toEqual(characters)
    // With the leading 0, `ends[index]` is the end of the run before `index`. The checks thus
    // require nonempty runs, in order and without overlap, that stay within the text.
    const ends = [0, ...runs.map((other) => other.start + other.length)]
    expect(runs.every((other, index) => other.length > 0 && other.start >= ends[index]!)).toBe(true)
    expect(ends.at(-1)).toBeLessThanOrEqual(characters.length)
  }
})

test('equal neighbors merge and runs are cut at the end of the text', () => {
  // The second run reaches 17 but the text ends at 10, so the bold characters are 2 to 9: one run
  // of length 8.
  expect(applyStyleToRange([run(2, 3, BOLD), run(8, 9, BOLD)], 4, 8, BOLD, 10)).toEqual([
    run(2, 8, BOLD),
  ])
})

test('toggling makes a mixed range bold, and a bold range plain', () => {
  const bold = toggleBoldInRuns([run(0, 2, BOLD)], 0, 3, 400, 5)
  expect(bold).toEqual({ runs: [run(0, 3, BOLD)], newWeight: 700 })
  // Going back to the 400 passed in leaves no run at all, whereas the 800 in the next test needs
  // an explicit 400 run.
  expect(toggleBoldInRuns(bold.runs, 0, 3, 400, 5)).toEqual({ runs: [], newWeight: 400 })
})

test('part of a bold, italic or underlined text can be made plain', () => {
  expect(toggleBoldInRuns([], 1, 3, 800, 5).runs).toEqual([run(1, 2, { fontWeight: 400 })])
  expect(toggleItalicInRuns([], 1, 3, true, 5).runs).toEqual([run(1, 2, { italic: false })])
  expect(toggleDecorationInRuns([], 1, 3, 'UNDERLINE', 'UNDERLINE', 5).runs).toEqual([
    run(1, 2, { textDecoration: 'NONE' }),
  ])
})
