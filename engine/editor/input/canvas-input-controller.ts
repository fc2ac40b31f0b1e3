import { createStore, type StoreApi } from 'zustand/vanilla'
import type { NodeId } from '../../document/records/node-id'
import type { Editor } from '../create-editor'
import { hitTestAutoLayoutHover } from './auto-layout/hit-test-hover'
import {
  createPaddingEditor,
  type PaddingEdit,
  type PaddingEditActions,
} from './auto-layout/padding-edit'
import { createClickCounter } from './click-counter'
import { onDblClick } from './double-click'
import { type CanvasDrag, finishDrag, updateDrag } from './drags/canvas-drag'
import { beginPan } from './drags/pan'
import { updateHoverCursor } from './hover'
import type { PointerSample } from './pointer-sample'
import type { CanvasInputOptions, ToolContext } from './tool-context'
import { dispatchToolPress } from './tool-press'
import { updateHandleHover } from './vector/node-edit-hits'
import { updatePenHover } from './vector/pen-tool'

const PEN_CURSOR = 'crosshair'

interface CanvasInputState {
  /** Pointer moves change a drag in place and notify nobody. */
  drag: CanvasDrag | null
  /** A CSS cursor to show instead of the tool's. */
  cursorOverride: string | null
  autoLayoutPaddingEdit: PaddingEdit | null
}

/** Turns pointer input into edits. It knows no DOM: `attachCanvasInput` feeds it. */
export interface CanvasInputController extends PaddingEditActions {
  readonly editor: Editor
  readonly state: StoreApi<CanvasInputState>
  press(pointer: PointerSample): void
  /** Starts a pan, whatever the active tool. */
  pressToPan(pointer: PointerSample): void
  move(pointer: PointerSample): void
  /** Finishes the drag in progress, if any. Every way out of a drag goes through here. */
  release(): void
  leave(): void
  /** Returns true when it opened a padding edit, which consumes the event. */
  doubleClick(pointer: PointerSample): boolean
}

export function createCanvasInputController(
  editor: Editor,
  options: CanvasInputOptions = {},
): CanvasInputController {
  const context: ToolContext = { ...options, editor }
  const state = createStore<CanvasInputState>(() => ({
    drag: null,
    cursorOverride: null,
    autoLayoutPaddingEdit: null,
  }))
  const padding = createPaddingEditor(editor, (autoLayoutPaddingEdit) =>
    state.setState({ autoLayoutPaddingEdit }),
  )
  const clicks = createClickCounter()
  let selectionAtSequenceStart: ReadonlySet<NodeId> = new Set()

  function press(pointer: PointerSample): void {
    release()
    padding.actions.commitOpenPaddingEdit()
    editor.setHoveredNode(null)
    if (clicks.recordClick(pointer.screen) === 1)
      selectionAtSequenceStart = editor.state.selectedIds
    const drag = dispatchToolPress(context, pointer, clicks.getClickCount())
    state.setState({ drag })
    if (drag?.type === 'pen-drag') setCursorOverride(PEN_CURSOR)
  }

  function move(pointer: PointerSample): void {
    const { drag } = state.getState()
    if (drag) updateDrag(context, drag, pointer)
    else hover(pointer)
  }

  function hover({ page }: PointerSample): void {
    const isDrawingPath = updatePenHover(editor, page)
    updateHandleHover(editor, page)
    if (editor.state.activeTool !== 'SELECT') {
      // A handle's cursor may be left over from before the tool changed.
      setCursorOverride(isDrawingPath ? PEN_CURSOR : null)
      return
    }
    setCursorOverride(updateHoverCursor(context, page))
    editor.setAutoLayoutHover(hitTestAutoLayoutHover(editor, page))
  }

  function setCursorOverride(cursorOverride: string | null): void {
    if (cursorOverride !== state.getState().cursorOverride) state.setState({ cursorOverride })
  }

  function release(): void {
    const { drag } = state.getState()
    if (!drag) return
    // The drag is cleared first: finishing emits events, whose listeners may call `release` again.
    state.setState({ drag: null })
    if (drag.type !== 'text-select' && drag.type !== 'pen-drag') setCursorOverride(null)
    finishDrag(context, drag)
  }

  return {
    ...padding.actions,
    editor,
    state,
    press,
    pressToPan(pointer) {
      release()
      state.setState({ drag: beginPan(editor, pointer) })
    },
    move,
    release,
    leave() {
      if (!state.getState().drag) editor.setHoveredNode(null)
    },
    doubleClick({ page }) {
      if (padding.openAt(page)) return true
      onDblClick(context, page, selectionAtSequenceStart)
      return false
    },
  }
}
