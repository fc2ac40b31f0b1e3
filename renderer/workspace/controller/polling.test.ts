/*
 * Opens a workspace on a test host, moves a faked interval clock and counts the requests for the
 * runtime that reach the host.
 */
import { setImmediate } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openWorkspace, startTestHost } from './testing/open-test-workspace'

const RUNTIME = '/api/v2/projects/:id/runtime'

test('a running job is polled every 2 s, every 10 s while hidden, and no more once it has ended', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'intake' }).project
  // Only the interval functions are faked. answersArrive needs real turns of the event loop to let
  // requests finish.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const { page, queryClient, operations } = openWorkspace(`/agent?project_id=${id}`)

  async function answersArrive() {
    // One turn passes before the first check, so that a fetch about to start is noticed.
    do await setImmediate()
    while (queryClient.isFetching())
  }
  async function pollsDuring(seconds: number) {
    control.clearRequests()
    for (let second = 0; second < seconds; second += 1) {
      // Single seconds, each with its answers awaited, because an answer can change the interval
      // that follows.
      vi.advanceTimersByTime(1000)
      await answersArrive()
    }
    return control.requests({ path: RUNTIME }).length
  }
  function show(visible: boolean) {
    page.document.hidden = !visible
    page.document.dispatchEvent(new Event('visibilitychange'))
  }

  await answersArrive()
  expect(await pollsDuring(10)).toBe(5)
  show(false)
  expect(await pollsDuring(30)).toBe(3)
  show(true)
  // Lets any request caused by the return finish before pollsDuring clears the count.
  await answersArrive()
  expect(await pollsDuring(4)).toBe(2)

  control.finish(id)
  // One more poll has to tell the page that the job has ended; only then can the count be 0.
  await pollsDuring(2)
  expect(await pollsDuring(10)).toBe(0)

  // A failed fetch starts the polling again without a running job. The first poll succeeds and
  // ends it, hence 1 and not 5 in 10 s.
  control.failNext({ path: RUNTIME, status: 503 })
  operations.refetchRuntime()
  await answersArrive()
  expect(await pollsDuring(10)).toBe(1)
})
