import { useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { attachCanvasInput } from '../editor/input/attach-canvas-input'
import {
  type CanvasInputController,
  createCanvasInputController,
} from '../editor/input/canvas-input-controller'
import { attachTextEditInput } from '../editor/input/text/text-edit-input'
import type { CanvasInputOptions } from '../editor/input/tool-context'
import { useCanvasContext } from './canvas/canvas-root'
import { useEditor } from './editor-context'

/** Installs mouse, wheel and touch input on the canvas of the enclosing `CanvasRoot`. */
export function useCanvasInput({
  keepParents,
}: Pick<CanvasInputOptions, 'keepParents'> = {}): CanvasInputController {
  const editor = useEditor()
  const { canvas, hitTestSectionTitle, hitTestComponentLabel, hitTestFrameTitle } =
    useCanvasContext()
  const controller = useMemo(() => {
    const labels = { hitTestSectionTitle, hitTestComponentLabel, hitTestFrameTitle }
    return createCanvasInputController(editor, { keepParents, labels })
  }, [editor, keepParents, hitTestSectionTitle, hitTestComponentLabel, hitTestFrameTitle])
  useEffect(
    () => (canvas ? attachCanvasInput(canvas, controller) : undefined),
    [canvas, controller],
  )
  return controller
}

/** The CSS cursor of the handle under the pointer, to show instead of the tool's. */
export function useCursorOverride(controller: CanvasInputController): string | null {
  return useStore(controller.state, (state) => state.cursorOverride)
}

/** Installs keyboard, input method and clipboard input for texts edited on that canvas. */
export function useTextEditInput(): void {
  const editor = useEditor()
  const { canvas } = useCanvasContext()
  useEffect(() => (canvas ? attachTextEditInput(canvas, editor) : undefined), [canvas, editor])
}
