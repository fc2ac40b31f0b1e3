/*
 * Checks that the first letter decides an automatic direction, whatever digits or punctuation come
 * before it, and that an explicit direction overrides the text.
 */
import { expect, test } from 'vitest'
import { resolveTextDirection } from './text-direction'

test.each([
  ['123, שלום 你好 abc', 'AUTO', 'RTL'],
  ['123 你好 שלום abc', 'AUTO', 'LTR'],
  ['ひらがな عربي', 'AUTO', 'LTR'],
  ['abc שלום', 'AUTO', 'LTR'],
  ['你好', 'AUTO', 'LTR'],
  ['abc', 'RTL', 'RTL'],
] as const)('"%s" set to %s reads %s', (text, textDirection, expected) => {
  expect(resolveTextDirection({ text, textDirection })).toBe(expected)
})
