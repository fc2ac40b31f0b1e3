import { afterEach, expect, test, vi } from 'vitest'
import type { FailedSave } from '../../../contract/layer-editor'
import { createFinalSaves } from './create-final-saves'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a save that hangs cancels the close and warns until it succeeds', async () => {
  vi.useFakeTimers()
  const reportCloseCanceled = vi.fn()
  const orvantaDesktop = { window: { reportCloseCanceled } }
  const window = Object.assign(new EventTarget(), { close: vi.fn(), orvantaDesktop })
  vi.stubGlobal('window', window)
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
  await vi.runAllTimersAsync()
  expect(reportCloseCanceled).toHaveBeenCalledOnce()
  expect(warnings.getState()).toHaveLength(1)
  expect(mayClose()).toBe(true)

  finish(null)
  await vi.runAllTimersAsync()
  expect(warnings.getState()).toEqual([])
  expect(window.close).not.toHaveBeenCalled()
})
