/*
 * Tests how failed and hanging saves affect warnings, resends and closing the window. A bare
 * `EventTarget` stands in for `window`, so that `beforeunload` can be fired by hand.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { FailedSave } from '../../../contract/layer-editor'
import { createFinalSaves } from './create-final-saves'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a failed save is sent again before its document is read, then only on request', async () => {
  vi.stubGlobal('window', new EventTarget())
  const { track, settle, finished, warnings } = createFinalSaves()
  // Resolves to the same failure, so each resend fails again until the mock is changed below.
  const failure: FailedSave = { message: 'offline', retry: vi.fn(async () => failure) }
  track(Promise.resolve(failure))
  // Waiting for the end must not resend anything by itself; only `settle` does.
  void finished()
  await vi.waitUntil(() => warnings.getState().length > 0)
  expect(failure.retry).not.toHaveBeenCalled()
  await settle()
  expect(failure.retry).toHaveBeenCalledOnce()
  // Still one: `settle` dismisses the old warning before the resend adds its own.
  expect(warnings.getState()).toHaveLength(1)

  vi.mocked(failure.retry!).mockResolvedValue(null)
  await settle()
  expect(warnings.getState()).toEqual([])
})

test('a save that hangs cancels the close and warns until it succeeds', async () => {
  vi.useFakeTimers()
  const reportCloseCanceled = vi.fn()
  const orvantaDesktop = { window: { reportCloseCanceled } }
  const window = Object.assign(new EventTarget(), { close: vi.fn(), orvantaDesktop })
  vi.stubGlobal('window', window)
  // `dispatchEvent` returns false when a listener has called `preventDefault`, so false means that
  // the close is blocked.
  const mayClose = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const { track, warnings } = createFinalSaves()
  let finish = (_: FailedSave | null) => {}
  track(
    new Promise((resolve) => {
      finish = resolve
    }),
  )

  expect(mayClose()).toBe(false)
  expect(reportCloseCanceled).not.toHaveBeenCalled()
  // Runs the save's timeout, which settles its outcome as not saved.
  await vi.runAllTimersAsync()
  expect(reportCloseCanceled).toHaveBeenCalledOnce()
  expect(warnings.getState()).toHaveLength(1)
  // The timed-out save is no longer pending, so the `beforeunload` listener is gone.
  expect(mayClose()).toBe(true)

  // A late success removes the warning, but the outcome is already settled, so it can't close the
  // window anymore.
  finish(null)
  await vi.runAllTimersAsync()
  expect(warnings.getState()).toEqual([])
  expect(window.close).not.toHaveBeenCalled()
})
