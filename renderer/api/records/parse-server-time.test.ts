/*
 * Checks `parseServerTime` against known instants: text without a zone is UTC, 08:00 at +08:00 is
 * midnight UTC, and empty or unreadable text gives 0.
 */
import { expect, test } from 'vitest'
import { parseServerTime } from './parse-server-time'

test.each([
  ['2026-03-01T08:00:00', '2026-03-01T08:00:00Z'],
  ['2026-03-01T08:00:00.123456', '2026-03-01T08:00:00.123Z'],
  ['2026-03-01T08:00:00z', '2026-03-01T08:00:00Z'],
  ['2026-03-01T08:00:00+08:00', '2026-03-01T00:00:00Z'],
  ['2026-03-01T08:00:00-05:30', '2026-03-01T13:30:00Z'],
  ['', '1970-01-01T00:00:00Z'],
  ['soon', '1970-01-01T00:00:00Z'],
])('parses "%s"', (text, utc) => {
  expect(parseServerTime(text)).toBe(Date.parse(utc))
})
