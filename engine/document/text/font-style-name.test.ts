/*
 * Checks style name parsing, naming by weight and family name cleanup, mainly on inputs at the
 * edge of each rule.
 */
import { expect, test } from 'vitest'
import {
  figmaStyleName,
  normalizeFamilyName,
  parseFontStyleName,
  styleNameForWeight,
} from './font-style-name'

// The fallbacks to 400 are deliberate: "Bold Condensed" becomes the unlisted key "boldcondensed",
// and the 300 inside 1300 doesn't count as a weight.
test.each([
  ['Semi-Bold Oblique', 600, true],
  ['Bold Condensed', 400, false],
  ['W300', 300, false],
  ['Black 1300', 400, false],
  ['constructor', 400, false],
  [undefined, 400, false],
])('the style %s has weight %i', (style, weight, italic) => {
  expect(parseFontStyleName(style)).toEqual({ weight, italic })
})

test('weights round to the nearest name', () => {
  // 550 rounds up to 600, while 1000 has no name and gives "Regular".
  expect([styleNameForWeight(550, true), figmaStyleName(550), styleNameForWeight(1000)]).toEqual([
    'SemiBold Italic',
    'Semi Bold',
    'Regular',
  ])
})

test('family names lose a trailing "Variable" or size', () => {
  expect(['Inter variable', 'Roboto 12pt', 'Variable Sans 3'].map(normalizeFamilyName)).toEqual([
    'Inter',
    'Roboto',
    'Variable Sans 3',
  ])
})
