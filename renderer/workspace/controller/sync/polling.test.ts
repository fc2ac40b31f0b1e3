/*
 * Counts the runtime requests that reach a test host while simulated seconds pass. One workspace
 * is hidden, shown, reconnected, finished and made to fail, and then visits two other projects, so
 * the steps depend on the state left by earlier ones and cannot be reordered freely.
 */
import { setImmediate } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openWorkspace, startTestHost } from '../testing/open-test-workspace'

const RUNTIME = '/api/v2/projects/:id/runtime'

test('polls a running job every 2 s, every 10 s while hidden, and stops when its outcome is known', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'intake' }).project
  // `setImmediate` stays real, so that `settleRequests` can wait for responses while the faked
  // clock stands still.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { controller, page, queryClient, operations, unsentWork } = openWorkspace(
    `/agent?project_id=${id}`,
  )

  async function settleRequests() {
    do await setImmediate()
    while (queryClient.isFetching())
  }
  async function pollsDuring(seconds: number) {
    control.clearRequests()
    // Moves one second at a time, so that each request can finish before the next poll is due. A
    // single jump could fire several intervals during one request.
    for (let second = 0; second < seconds; second += 1) {
      vi.advanceTimersByTime(1000)
      await settleRequests()
    }
    return control.requests({ path: RUNTIME }).length
  }
  function setVisible(visible: boolean) {
    page.document.hidden = !visible
    page.document.dispatchEvent(new Event('visibilitychange'))
  }

  await settleRequests()
  // One poll every 2 s makes 5 in 10 s; hidden, one every 10 s makes 3 in 30 s.
  expect(await pollsDuring(10)).toBe(5)
  setVisible(false)
  expect(await pollsDuring(30)).toBe(3)
  setVisible(true)
  await settleRequests()
  expect(await pollsDuring(4)).toBe(2)

  // The new connection does not wait for the request of the old one.
  const release = control.holdNext({ path: RUNTIME })
  operations.refetchRuntime()
  // The two polls counted above are still recorded, so the held request is the third.
  await expect.poll(() => control.requests({ path: RUNTIME })).toHaveLength(3)
  page.window.dispatchEvent(new Event('online'))
  await settleRequests()
  release()

  control.finish(id)
  // A poll within these 2 s picks up the finished job, after which none should follow.
  await pollsDuring(2)
  expect(await pollsDuring(10)).toBe(0)

  control.failNext({ path: RUNTIME, status: 503 })
  operations.refetchRuntime()
  await settleRequests()
  // The failure restarts polling although the job is finished. The first poll succeeds and ends it
  // again, hence 1 and not 5.
  expect(await pollsDuring(10)).toBe(1)

  const uncertain = control.seedProject({ state: 'generating', ending: 'outcome_unknown' })
  controller.visit(`/agent?project_id=${uncertain.project.id}`)
  await settleRequests()
  expect(await pollsDuring(10)).toBe(5)

  // The input of an earlier page may still be on its way to the service.
  const { id: awaiting } = control.seedProject({ state: 'questions' }).project
  const input = { composerText: '用在门店', composerAssets: [], sentAt: Date.now() }
  unsentWork.setState({ pending: { [awaiting]: input } })
  controller.visit(`/agent?project_id=${awaiting}`)
  await settleRequests()
  expect(await pollsDuring(10)).toBe(5)
  // With the 10 s before, 62 s have passed since `sentAt`; by then the input should be dropped and
  // polling should have ended.
  await pollsDuring(52)
  expect(await pollsDuring(10)).toBe(0)
  expect(unsentWork.getState().pending).toEqual({})
})
