/*
 * Checks that a lone change is heard synchronously, while a burst in one task is heard few times
 * and still ends with its last value.
 */
import { expect, test } from 'vitest'
import { createStore } from 'zustand/vanilla'
import { coalesceNotifications } from './coalesce-notifications'

test('one change notifies at once, and a thousand in one task notify few times', async () => {
  const store = createStore(() => ({ count: 0 }))
  const heard: number[] = []
  coalesceNotifications(store).subscribe(({ count }) => heard.push(count))
  store.setState({ count: 1 })
  expect(heard).toEqual([1])
  for (let count = 2; count <= 1000; count++) store.setState({ count })
  // The microtask queued by the first change runs before the test resumes.
  await Promise.resolve()
  expect(heard.at(-1)).toBe(1000)
  expect(heard.length).toBeLessThan(50)
  store.setState({ count: 1001 })
  expect(heard.at(-1)).toBe(1001)
})
