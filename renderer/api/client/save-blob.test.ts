/*
 * Checks that `saveBlob` settles only when the host reports the end of its own download, and then
 * with the right outcome. A stubbed bridge collects the listeners, and `finish` plays the host's
 * report to them.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { DownloadResult } from '../../../contract/downloads'
import { downloadUrl } from './download-url'
import { saveBlob } from './save-blob'

vi.mock('./download-url', () => ({ downloadUrl: vi.fn() }))

test.each([true, false])('waits for the end of its own download (saved: %s)', async (saved) => {
  const listeners = new Set<(download: DownloadResult) => void>()
  const onDownloadFinished = (listener: (download: DownloadResult) => void) => {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }
  vi.stubGlobal('window', { orvantaDesktop: { assets: { onDownloadFinished } } })
  vi.useFakeTimers()
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  const finish = (url: string, saved: boolean) => {
    for (const listener of listeners) listener({ url, saved })
  }

  const settled = vi.fn()
  saveBlob(new Blob(['psd']), 'poster.psd').then(
    () => settled(true),
    () => settled(false),
  )
  // Another download ends with the opposite result, so reacting to the wrong URL would show up
  // below.
  finish('blob:another', !saved)
  // The browser may ask the user where to save.
  await vi.advanceTimersByTimeAsync(600_000)
  expect(settled).not.toHaveBeenCalled()

  finish(vi.mocked(downloadUrl).mock.lastCall![0], saved)
  await vi.advanceTimersByTimeAsync(0)
  expect(settled.mock.calls).toEqual([[saved]])
  // The listener must remove itself, or each save would leave one behind.
  expect(listeners.size).toBe(0)
})
