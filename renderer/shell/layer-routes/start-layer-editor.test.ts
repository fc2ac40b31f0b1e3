/*
 * Tests `startLayerEditor` with a mocked mount function and fake timers, so that a late, endless
 * or failing mount can be staged without a real editor. The first test leaves the page during the
 * mount; the others let the start fail and count the reports.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mountLayerEditor } from '../../../layer-editor/mount-layer-editor'
import { type LayerEditorStartOptions, startLayerEditor } from './start-layer-editor'

vi.mock('../../../layer-editor/mount-layer-editor', () => ({ mountLayerEditor: vi.fn() }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function start() {
  const listeners = { onStage: vi.fn(), onReady: vi.fn(), onFailure: vi.fn() }
  const stop = startLayerEditor(
    {} as HTMLElement,
    listeners as Partial<LayerEditorStartOptions> as never,
  )
  return { ...listeners, stop }
}

test('an editor that mounts after its page was left is disposed once and reports nothing', async () => {
  const dispose = vi.fn()
  // Replaced by the promise's `resolve`, so the test decides when the mount finishes.
  let finish = (_: typeof dispose) => {}
  vi.mocked(mountLayerEditor).mockReturnValue(
    new Promise((resolve) => {
      finish = resolve
    }),
  )
  const { stop, onReady, onFailure } = start()
  await vi.waitFor(() => expect(mountLayerEditor).toHaveBeenCalled())
  // These are the options passed to the editor, so calling `reportReady` acts as an editor that
  // becomes ready late.
  const { signal, onReady: reportReady } = vi.mocked(mountLayerEditor).mock.lastCall![1]

  void stop()
  expect(signal.aborted).toBe(true)
  finish(dispose)
  await vi.waitFor(() => expect(dispose).toHaveBeenCalled())
  reportReady()
  // The late editor was disposed inside `mount` and its disposer was not stored, so a second stop
  // finds nothing to dispose.
  void stop()
  // Reaches the ready timeout, to show that stopping cleared its timer.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(dispose).toHaveBeenCalledTimes(1)
  expect(onReady).not.toHaveBeenCalled()
  expect(onFailure).not.toHaveBeenCalled()
})

test.each([
  [
    'is not ready in time',
    () => new Promise<never>(() => {}),
    '编辑器加载超时，请重试或返回项目。',
  ],
  ['fails', () => Promise.reject(new Error('图片加载失败。')), '图片加载失败。'],
])('an editor that %s reports one failure', async (_, mount, message) => {
  vi.mocked(mountLayerEditor).mockImplementation(mount)
  const { onFailure } = start()
  // Goes well past the timeout, so a timer left running after the rejected mount would add a
  // second message.
  await vi.advanceTimersByTimeAsync(120_000)
  expect(onFailure.mock.calls).toEqual([[message]])
})
