/*
 * Checks that a controller destroyed while its library is still loading stops there, without
 * observing the canvas, registering a renderer or reporting readiness.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createEditor } from '../../editor/create-editor'
import { CanvasSurfaceController } from './canvas-surface-controller'

afterEach(() => {
  vi.unstubAllGlobals()
})

test('unmounting while the library loads leaves no renderer and the canvas untouched', async () => {
  const observe = vi.fn()
  // The controller creates its observer as a field, so the stub must be in place before the
  // constructor runs.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe = observe
      disconnect() {}
    },
  )
  vi.stubGlobal('cancelAnimationFrame', () => {})
  const editor = createEditor()
  // The canvas is frozen, so that sizing it or asking it for a context throws.
  const canvas = Object.freeze({}) as HTMLCanvasElement
  const onReady = vi.fn()
  const controller = new CanvasSurfaceController(editor, canvas, {
    layer: 'full',
    preserveDrawingBuffer: false,
    showsRulers: () => false,
    isPaused: () => false,
    onReady,
  })

  // `start` runs synchronously only up to its first await, so `destroy` comes before the rest of
  // it.
  const started = controller.start()
  controller.destroy()
  await started
  expect(editor.canvasRenderers).toEqual([])
  expect(observe).not.toHaveBeenCalled()
  expect(onReady).not.toHaveBeenCalled()
})
