/*
 * Routes a drag to the functions for its kind, chosen by its `type`. The input controller keeps
 * the drag made by a press, passes that same object to `updateDrag` on each move and hands it to
 * `finishDrag` once, after clearing it from its own state. A new kind of drag needs a member in
 * the union and a case in `updateDrag`, plus one in `finishDrag` if its release has work to do.
 */
import type { PointerSample } from '../pointer-sample'
import { extendTextSelection, type TextSelectDrag } from '../text/text-pointer'
import type { ToolContext } from '../tool-context'
import {
  finishNodeEditDrag,
  type NodeEditDrag,
  updateNodeEditDrag,
} from '../vector/node-edit-drags'
import { finishPenDrag, type PenDrag, updatePenDrag } from '../vector/pen-tool'
import { type DrawDrag, finishDraw, updateDrawSize } from './draw'
import { handleMarqueeMove, type MarqueeDrag } from './marquee'
import { finishMove, type MoveDrag, updateMove } from './move'
import { handlePanMove, type PanDrag } from './pan'
import { commitResizeDrag, previewResize, type ResizeDrag } from './resize'
import { finishRotation, handleRotateMove, type RotateDrag } from './rotate'

/** The interaction between a press and its release. */
export type CanvasDrag =
  | PanDrag
  | MoveDrag
  | MarqueeDrag
  | ResizeDrag
  | RotateDrag
  | DrawDrag
  | TextSelectDrag
  | PenDrag
  | NodeEditDrag

export function updateDrag(context: ToolContext, drag: CanvasDrag, pointer: PointerSample): void {
  const { editor } = context
  switch (drag.type) {
    case 'pan':
      handlePanMove(editor, drag, pointer)
      break
    case 'move':
      updateMove(context, drag, pointer)
      break
    case 'marquee':
      handleMarqueeMove(editor, drag, pointer)
      break
    case 'resize':
      previewResize(editor, drag, pointer)
      break
    case 'rotate':
      handleRotateMove(editor, drag, pointer)
      break
    case 'draw':
      updateDrawSize(editor, drag, pointer)
      break
    // The drag itself is not passed on: the selection is extended from the editor's state and the
    // pointer.
    case 'text-select':
      extendTextSelection(editor, pointer)
      break
    case 'pen-drag':
      updatePenDrag(editor, drag, pointer)
      break
    case 'edit-node':
    case 'edit-handle':
    case 'bend-handle':
      updateNodeEditDrag(editor, drag, pointer)
      break
  }
}

/** Records what the drag did as one undo step and removes its previews and overlay hints. */
export function finishDrag(context: ToolContext, drag: CanvasDrag): void {
  const { editor } = context
  // A pan has no case, since its moves leave nothing to record or remove.
  switch (drag.type) {
    case 'move':
      finishMove(context, drag)
      break
    // The moves have already set the selection, so just the rectangle has to go.
    case 'marquee':
      editor.setMarquee(null)
      break
    case 'resize':
      commitResizeDrag(editor, drag)
      break
    case 'rotate':
      finishRotation(editor, drag)
      break
    // Also returns to the SELECT tool, and for a text starts editing it.
    case 'draw':
      finishDraw(editor, drag)
      break
    case 'pen-drag':
      finishPenDrag(editor)
      break
    case 'edit-node':
    case 'bend-handle':
      finishNodeEditDrag(editor, drag)
      break
  }
}
