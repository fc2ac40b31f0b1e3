import { expect, test } from 'vitest'
import { EMPTY_HISTORY, type SidebarHistory, visitLocation } from './sidebar-history'

/** "/a" is a push, "=/a" a replace and "<" one step back. */
function historyAfter(...steps: string[]): SidebarHistory {
  let history = EMPTY_HISTORY
  for (const step of steps) {
    history =
      step === '<'
        ? { ...history, index: history.index - 1 }
        : visitLocation(history, step.replace('=', ''), step.startsWith('='))
  }
  return history
}

test.each([
  { steps: ['/a', '/b', '/b'], entries: ['/a', '/b'], index: 1 },
  { steps: ['/a', '/b', '/a'], entries: ['/a', '/b'], index: 0 },
  { steps: ['/a', '/b', '/c', '<', '<', '/d'], entries: ['/a', '/d'], index: 1 },
  { steps: ['/a', '/open', '=/doc'], entries: ['/a', '/doc'], index: 1 },
  { steps: ['/a', '/b', '=/a'], entries: ['/a'], index: 0 },
])('builds the history for the steps $steps', ({ steps, entries, index }) => {
  expect(historyAfter(...steps)).toEqual({ entries, index })
})
