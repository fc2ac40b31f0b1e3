/*
 * Renders the editing canvas and ties the engine's input to the island. Effects attach the
 * listeners once the canvas element exists, publish whether a drag is running, and let go of the
 * input when editing is locked. The cursor and the disabled state flow back from the island into
 * the markup.
 */
import { type CSSProperties, useEffect } from 'react'
import { useCanvasContext } from '../../../engine/view/canvas/canvas-root'
import {
  useCanvasInput,
  useCursorOverride,
  useTextEditInput,
} from '../../../engine/view/use-canvas-input'
import { canvasCursor } from '../../island/canvas/canvas-cursor'
import { editingLocked } from '../../island/gates'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import { attachClickToEdit } from './attach-click-to-edit'
import { trackImeCaret } from './ime-caret'
import { useCanvasTextFocus } from './use-canvas-text-focus'

/** The canvas element with the engine's pointer and text input. */
export function InteractiveCanvas() {
  const island = useIsland()
  const { canvasRef, canvas } = useCanvasContext()
  const input = useCanvasInput({ keepParents: true })
  useTextEditInput()
  useCanvasTextFocus()
  const cursorOverride = useCursorOverride(input)
  // Combines the island's own state with the cursor the engine asks for.
  const cursor = useIslandValue(() => canvasCursor(island, cursorOverride))
  const disabled = useIslandValue(editingLocked)
  const activeTool = useIslandState((state) => state.activeTool)

  // The element is null until it is mounted; the returned cleanup removes the listeners when it or
  // the island changes.
  useEffect(() => (canvas ? attachClickToEdit(island, canvas) : undefined), [island, canvas])
  useEffect(() => (canvas ? trackImeCaret(island, canvas) : undefined), [island, canvas])
  useEffect(() => {
    // A drag changes the document only when it ends.
    island.features.push({ beforeRebuild: input.release, beforeDispose: input.release })
  }, [island, input])
  // Other input changes are skipped, and the store learns only whether there is a drag, not its
  // details.
  useEffect(
    () =>
      input.state.subscribe(({ drag }, previous) => {
        if (drag !== previous.drag) island.store.setState({ isDragging: drag !== null })
      }),
    [island, input],
  )
  // Locking can happen in the middle of a drag, which must not go on changing a locked document.
  useEffect(() => {
    if (disabled) input.release()
  }, [disabled, input])

  return (
    // The cursor is set here because a disabled canvas takes no pointer events.
    <div className="interactive-canvas" style={{ '--canvas-cursor': cursor } as CSSProperties}>
      <canvas
        ref={canvasRef}
        className="layer-editor-canvas"
        aria-label="图层编辑画布"
        aria-disabled={disabled}
        tabIndex={0}
        data-active-tool={activeTool}
      />
    </div>
  )
}
