import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mountLayerEditor } from '../../../layer-editor/mount-layer-editor'
import { type LayerEditorStart, startLayerEditor } from './start-layer-editor'

vi.mock('../../../layer-editor/mount-layer-editor', () => ({ mountLayerEditor: vi.fn() }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function start() {
  const reports = { onStage: vi.fn(), onReady: vi.fn(), onFailure: vi.fn() }
  const end = startLayerEditor({} as HTMLElement, reports as Partial<LayerEditorStart> as never)
  return { ...reports, end }
}

test('an editor that arrives after its page was left is ended once and reports nothing', async () => {
  const dispose = vi.fn()
  let finish = (_: typeof dispose) => {}
  vi.mocked(mountLayerEditor).mockReturnValue(
    new Promise((resolve) => {
      finish = resolve
    }),
  )
  const { end, onReady, onFailure } = start()
  await vi.waitFor(() => expect(mountLayerEditor).toHaveBeenCalled())
  const { signal, onReady: reportReady } = vi.mocked(mountLayerEditor).mock.lastCall![1]

  end()
  expect(signal.aborted).toBe(true)
  finish(dispose)
  await vi.waitFor(() => expect(dispose).toHaveBeenCalled())
  reportReady()
  end()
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
])('an editor that %s says so, and nothing after it', async (_, mount, message) => {
  vi.mocked(mountLayerEditor).mockImplementation(mount)
  const { onFailure } = start()
  await vi.advanceTimersByTimeAsync(120_000)
  expect(onFailure.mock.calls).toEqual([[message]])
})
