/*
 * Replays short navigation scripts through visitLocation and compares the resulting entries and
 * index. The sidebar's own Back is imitated by moving the index alone, as the provider does before
 * it navigates.
 */
import { expect, test } from 'vitest'
import { EMPTY_HISTORY, type SidebarHistory, visitLocation } from './sidebar-history'

const KINDS = { '=': 'REPLACE', '~': 'POP' } as Record<string, 'REPLACE' | 'POP'>

/** "/a" is a push, "=/a" a replace, "~/a" the browser's Back and "<" the sidebar's. */
function historyAfter(...steps: string[]): SidebarHistory {
  let history = EMPTY_HISTORY
  for (const step of steps) {
    history =
      step === '<'
        ? { ...history, index: history.index - 1 }
        : visitLocation(history, step.replace(/^[=~]/, ''), KINDS[step[0]!] ?? 'PUSH')
  }
  return history
}

// In the fourth row, Back from index 2 reaches /b at 1. Then /a lies one step away on both sides,
// at 0 and 2, and the tie goes to the lower index.
test.each([
  { steps: ['/a', '/b', '/b'], entries: ['/a', '/b'], index: 1 },
  { steps: ['/a', '/b', '/a'], entries: ['/a', '/b', '/a'], index: 2 },
  { steps: ['/a', '/b', '/a', '<', '/b'], entries: ['/a', '/b', '/a'], index: 1 },
  { steps: ['/a', '/b', '/a', '~/b', '~/a'], entries: ['/a', '/b', '/a'], index: 0 },
  { steps: ['/a', '/b', '/c', '<', '<', '/d'], entries: ['/a', '/d'], index: 1 },
  { steps: ['/a', '/open', '=/doc'], entries: ['/a', '/doc'], index: 1 },
  { steps: ['/a', '/b', '=/a'], entries: ['/a'], index: 0 },
])('builds the history for the steps $steps', ({ steps, entries, index }) => {
  expect(historyAfter(...steps)).toEqual({ entries, index })
})
