import type { SceneNode } from '../../document/records/scene-node'
import type { EditorState } from '../../document/records/state/editor-state'
import type { PenState } from '../../document/records/state/vector-editing'
import type { TextEditor } from '../text/editing/text-editor'

type OverlayField =
  | 'hoveredNodeId'
  | 'enteredContainerId'
  | 'protectedNodeIds'
  | 'editingTextId'
  | 'marquee'
  | 'snapGuides'
  | 'rotationPreview'
  | 'dropTargetId'
  | 'layoutInsertIndicator'
  | 'nodeEditState'
  | 'remoteCursors'
  | 'autoLayoutHover'
  | 'selectionTheme'

export interface PenOverlayState extends PenState {
  /** The pointer on the page, where it is known. */
  cursorX?: number
  cursorY?: number
}

/** What a frame reads of the editor state besides the view. Empty draws the plain scene. */
export interface OverlayState extends Partial<Pick<EditorState, OverlayField>> {
  textEditor?: TextEditor | null
  penState?: PenOverlayState | null
}

export function toOverlayState(state: EditorState, textEditor: TextEditor | null): OverlayState {
  const { penState, penCursorX, penCursorY } = state
  return {
    ...state,
    textEditor,
    penState: penState && {
      ...penState,
      cursorX: penCursorX ?? undefined,
      cursorY: penCursorY ?? undefined,
    },
  }
}

/** The node's rotation, or the one that a drag previews. */
export function shownRotation({ rotationPreview }: OverlayState, node: SceneNode): number {
  return rotationPreview?.nodeId === node.id ? rotationPreview.angle : node.rotation
}

/** Whether the overlay state changes how nodes are drawn, which no cached picture reflects. */
export function isVolatileOverlay(overlay: OverlayState): boolean {
  return Boolean(
    overlay.dropTargetId ??
      overlay.rotationPreview ??
      overlay.editingTextId ??
      overlay.nodeEditState,
  )
}
