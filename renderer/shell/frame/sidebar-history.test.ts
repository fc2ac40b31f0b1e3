/*
 * Checks visitLocation by replaying short walks from an empty history and comparing the entries
 * and index they end with.
 */
import { expect, test } from 'vitest'
import { NO_HISTORY, type SidebarHistory, visitLocation } from './sidebar-history'

/** "/a" was pushed, "=/a" replaced the place before it, "<" is one step back. */
function walk(...steps: string[]): SidebarHistory {
  let history = NO_HISTORY
  for (const step of steps) {
    history =
      step === '<'
        ? { ...history, index: history.index - 1 }
        : visitLocation(history, step.replace('=', ''), step.startsWith('='))
  }
  return history
}

// In the third walk, two steps back lead to index 0, and '/d' then cuts off '/b' and '/c'. In the
// last, '/b' gives way to its neighbour '/a', which leaves one entry.
test.each([
  { steps: ['/a', '/b', '/b'], entries: ['/a', '/b'], index: 1 },
  { steps: ['/a', '/b', '/a'], entries: ['/a', '/b'], index: 0 },
  { steps: ['/a', '/b', '/c', '<', '<', '/d'], entries: ['/a', '/d'], index: 1 },
  { steps: ['/a', '/open', '=/doc'], entries: ['/a', '/doc'], index: 1 },
  { steps: ['/a', '/b', '=/a'], entries: ['/a'], index: 0 },
])('$steps', ({ steps, entries, index }) => {
  expect(walk(...steps)).toEqual({ entries, index })
})
