import { PADDING_FIELDS } from '../../../document/geometry/auto-layout-regions'
import type { NodeId } from '../../../document/records/node-id'
import type { PagePoint } from '../../../document/records/point'
import type { NodeChanges } from '../../../document/records/scene-node'
import type { PaddingSide } from '../../../document/records/state/overlay-hints'
import type { Editor } from '../../create-editor'
import { hitTestAutoLayoutHover } from './hit-test-hover'

/** An open inline edit of one side's padding. The host shows a number field for it. */
export interface PaddingEdit {
  nodeId: NodeId
  side: PaddingSide
  value: number
  previous: number
}

export interface PaddingEditActions {
  /** Shows the value on the canvas, without an undo entry. */
  updateAutoLayoutPaddingEdit(value: number): void
  commitAutoLayoutPaddingEdit(value: number): void
  cancelAutoLayoutPaddingEdit(): void
  /** Commits the value that is showing, if an edit is open. */
  commitOpenPaddingEdit(): void
}

interface PaddingEditor {
  actions: PaddingEditActions
  /** Returns whether a padding of the selected frame lies under the point. */
  openAt(point: PagePoint): boolean
}

export function createPaddingEditor(
  editor: Editor,
  onChange: (edit: PaddingEdit | null) => void,
): PaddingEditor {
  let edit: PaddingEdit | null = null

  function setEdit(next: PaddingEdit | null): void {
    edit = next
    onChange(next)
  }

  const actions: PaddingEditActions = {
    updateAutoLayoutPaddingEdit(typed) {
      if (!edit || !Number.isFinite(typed)) return
      const value = Math.max(0, typed)
      editor.updateNode(edit.nodeId, paddingChange(edit, value))
      setEdit({ ...edit, value })
    },
    commitAutoLayoutPaddingEdit(typed) {
      if (edit && Number.isFinite(typed)) {
        // The preview is reverted first, so that undo restores the value from before the edit.
        editor.updateNode(edit.nodeId, paddingChange(edit, edit.previous))
        editor.updateNodeWithUndo(
          edit.nodeId,
          paddingChange(edit, Math.max(0, typed)),
          'Update padding',
        )
      }
      setEdit(null)
    },
    commitOpenPaddingEdit() {
      if (edit) actions.commitAutoLayoutPaddingEdit(edit.value)
    },
    cancelAutoLayoutPaddingEdit() {
      if (edit) editor.updateNode(edit.nodeId, paddingChange(edit, edit.previous))
      setEdit(null)
    },
  }

  return {
    actions,
    openAt(point) {
      const hover = hitTestAutoLayoutHover(editor, point)
      const frame = hover && editor.graph.getNode(hover.nodeId)
      if (!frame || !hover.side) return false
      const value = frame[PADDING_FIELDS[hover.side]]
      setEdit({ nodeId: frame.id, side: hover.side, value, previous: value })
      return true
    },
  }
}

function paddingChange({ side }: PaddingEdit, value: number): NodeChanges {
  return { [PADDING_FIELDS[side]]: value }
}
