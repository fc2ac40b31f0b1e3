import { messageGroups } from '../../i18n/editor-i18n'
import type { CanvasInputController } from './canvas-input-controller'
import { getCoords } from './get-coords'
import { MouseButton, type PointerSample } from './pointer-sample'
import { listenToPinchGestures } from './viewport/pinch-gesture'
import { listenToTouches } from './viewport/touch'
import { listenToWheel } from './viewport/wheel'

/** Mouse events report the modifier keys, but not Space. */
function trackSpaceKey(signal: AbortSignal): () => boolean {
  let isHeld = false
  function onKey({ code, type }: KeyboardEvent): void {
    if (code === 'Space') isHeld = type === 'keydown'
  }
  window.addEventListener('keydown', onKey, { signal })
  window.addEventListener('keyup', onKey, { signal })
  // A window without the focus gets no keyup.
  window.addEventListener(
    'blur',
    () => {
      isHeld = false
    },
    { signal },
  )
  return () => isHeld
}

/** The tools take no other button, such as the one that opens a context menu. */
function isToolButton({ button }: MouseEvent): boolean {
  return button === MouseButton.left || button === MouseButton.middle
}

/** Feeds the canvas's mouse, wheel and touch events to the controller. Returns a disposer. */
export function attachCanvasInput(
  canvas: HTMLElement,
  controller: CanvasInputController,
): () => void {
  const { editor, move, release, leave } = controller
  const listeners = new AbortController()
  const { signal } = listeners
  const isSpaceHeld = trackSpaceKey(signal)
  const sample = (event: MouseEvent) => ({
    ...getCoords(canvas, editor, event),
    spaceKey: isSpaceHeld(),
  })

  function press(pointer: PointerSample): void {
    // While a text is being edited, the focus belongs to its hidden text area.
    if (!editor.state.editingTextId) canvas.focus({ preventScroll: true })
    controller.press(pointer)
  }

  function onMouseDown(event: MouseEvent): void {
    if (isToolButton(event)) press(sample(event))
  }

  function onMouseUp(event: MouseEvent): void {
    if (isToolButton(event)) release()
  }

  function onDoubleClick(event: MouseEvent): void {
    if (!controller.doubleClick(sample(event))) return
    event.preventDefault()
    event.stopPropagation()
  }

  function finishEdits(): void {
    release()
    controller.commitOpenPaddingEdit()
  }

  // The capture keeps a drag's mouse events coming when the pointer leaves the canvas.
  canvas.addEventListener('pointerdown', ({ pointerId }) => canvas.setPointerCapture(pointerId), {
    signal,
  })
  canvas.addEventListener('mousedown', onMouseDown, { signal })
  canvas.addEventListener('mousemove', (event) => move(sample(event)), { signal })
  canvas.addEventListener('mouseup', onMouseUp, { signal })
  canvas.addEventListener('mouseleave', leave, { signal })
  canvas.addEventListener('dblclick', onDoubleClick, { signal })
  window.addEventListener('mouseup', onMouseUp, { signal })
  listenToWheel(canvas, editor, signal)
  listenToPinchGestures(canvas, editor, signal)
  listenToTouches(canvas, { ...controller, press }, signal)

  const unsubscribeFromHistory = editor.onEditorEvent('history:will-change', finishEdits)
  // Only an observed group loads its translations, and the first Alt-drag already needs them.
  const unsubscribeFromMessages = messageGroups.panels.subscribe(() => {})

  return () => {
    listeners.abort()
    unsubscribeFromHistory()
    unsubscribeFromMessages()
    finishEdits()
  }
}
