/*
 * Exercises demand keys and the life of a queue entry with stubbed loaders: the order of
 * candidates, grouped callbacks, failure, retry and reset. The tests share one face demand, whose
 * four candidates are registered, local, cache and remote.
 */
import { expect, test, vi } from 'vitest'
import { coverageDemand, faceDemand } from './font-demand'
import { type FontCandidateLoader, FontResolutionQueue } from './font-resolution-queue'

const demand = faceDemand(' Inter', 'Light', 'abc')

test('demand keys ignore case, order and repeats', () => {
  expect(demand.key).toBe('face:inter:light')
  // The repeated character is dropped and the code points are sorted, so 4e2d comes before 6587
  // although the text starts with 6587.
  expect(coverageDemand('cjk-sc', [...'文中文']).key).toBe('coverage:cjk-sc:4e2d,6587')
})

test('tries candidates once, in order, and passes each callback its nodes even if one throws', async () => {
  // Succeeds at the third source, so the remote candidate must stay untouched.
  const load = vi.fn<FontCandidateLoader>(async ({ source }) => source === 'cache')
  const logged = vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const queue = new FontResolutionQueue(load)
  const throwing = vi.fn(() => {
    throw new Error('broken')
  })
  const other = vi.fn()
  const results = [
    queue.demandForNode(demand, 'a', throwing),
    queue.demandForNode(demand, 'b', other),
    queue.demandForNode(demand, 'c', other),
  ]
  expect(queue.pendingNodeIds(demand)).toEqual(['a', 'b', 'c'])
  expect(queue.exhaust(demand).state).toBe('loading')
  await Promise.all(results)

  // The entry has settled, so this returns the stored snapshot and does not call the callback
  // again.
  const loaded = await queue.demand(demand, other)
  expect(loaded).toMatchObject({ state: 'loaded', source: 'cache' })
  expect(load.mock.calls.map(([{ source }]) => source)).toEqual(['registered', 'local', 'cache'])
  // Nodes 'b' and 'c' passed the same function, which therefore gets one call with both ids.
  expect(other).toHaveBeenCalledExactlyOnceWith(loaded, ['b', 'c'])
  expect(logged).toHaveBeenCalledOnce()
  expect(queue.pendingNodeIds(demand)).toEqual([])
})

test('a failed demand stays failed until it is retried', async () => {
  const error = new Error('broken')
  // The first load rejects, which ends that attempt. After the retry all four candidates answer
  // false, hence 'exhausted'.
  const queue = new FontResolutionQueue(
    vi.fn().mockRejectedValueOnce(error).mockResolvedValue(false),
  )
  await queue.demand(demand)
  expect(await queue.demand(demand)).toMatchObject({ state: 'failed', error })
  expect((await queue.retry(demand)).state).toBe('exhausted')
})

test('a reset stops a resolution in flight without notifying', async () => {
  const load = vi.fn(async () => false)
  const callback = vi.fn()
  const queue = new FontResolutionQueue(load)
  const result = queue.demand(demand, callback)
  // The first load has already started when this runs, so one call is expected and the other three
  // candidates are skipped.
  queue.reset()
  expect((await result).state).toBe('idle')
  expect(load).toHaveBeenCalledOnce()
  expect(callback).not.toHaveBeenCalled()
})
