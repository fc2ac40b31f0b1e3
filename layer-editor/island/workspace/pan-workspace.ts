import { MouseButton } from '../../../engine/editor/input/pointer-sample'
import { inConflict, isSeparated, isSeparating } from '../gates'
import type { Island } from '../island'
import { finishTextEdit } from '../selection'
import { cropViewport, panEditorTo } from './crop-viewport'

type PanPointer = Pick<PointerEvent, 'pointerId' | 'clientX' | 'clientY'>

/** Whether a drag on the stage pans the workspace instead of reaching the canvas. */
export function workspaceHand(island: Island): boolean {
  const { spaceHand, activeTool, repairMode, regionSelectionMode } = island.store.getState()
  if (!canPan(island)) return false
  return (
    spaceHand ||
    (isSeparated(island) && activeTool === 'HAND' && !repairMode && !regionSelectionMode)
  )
}

function canPan(island: Island): boolean {
  const { revealPhase } = island.store.getState()
  return !isSeparating(island) && !inConflict(island) && revealPhase === 'idle'
}

function startsPan(island: Island, button: number): boolean {
  // The engine would take the middle button, and slide the image out of its panel.
  if (button === MouseButton.middle) return isSeparated(island) && canPan(island)
  return button === MouseButton.left && workspaceHand(island)
}

export function startSpaceHand(island: Island): void {
  island.store.setState({ spaceHand: true })
}

export function endSpaceHand(island: Island): void {
  if (!island.store.getState().spaceHand) return
  island.store.setState({ spaceHand: false })
  endWorkspacePan(island)
}

/** True when the press starts a pan; the caller then captures the pointer. */
export function beginWorkspacePan(
  island: Island,
  { pointerId, clientX, clientY, button }: PanPointer & Pick<PointerEvent, 'button'>,
): boolean {
  if (!startsPan(island, button)) return false
  finishTextEdit(island)
  const { panX, panY } = island.editor.state
  const startOffset = isSeparated(island)
    ? island.store.getState().workspaceOffset
    : { x: panX, y: panY }
  island.store.setState({
    workspacePan: { pointerId, start: { x: clientX, y: clientY }, startOffset },
  })
  return true
}

export function moveWorkspacePan(
  island: Island,
  { pointerId, clientX, clientY }: PanPointer,
): void {
  const pan = island.store.getState().workspacePan
  if (pan?.pointerId !== pointerId) return
  const offset = {
    x: pan.startOffset.x + clientX - pan.start.x,
    y: pan.startOffset.y + clientY - pan.start.y,
  }
  if (isSeparated(island)) island.store.setState({ workspaceOffset: offset })
  else panEditorTo(island, offset)
}

/** Ends the pan if `pointer` started it. Without `pointer`, ends any pan. */
export function endWorkspacePan(island: Island, pointer?: PanPointer): void {
  const { workspacePan, viewportCrop } = island.store.getState()
  if (!workspacePan || (pointer && pointer.pointerId !== workspacePan.pointerId)) return
  island.store.setState({ workspacePan: null })
  if (viewportCrop.cropped) cropViewport(island)
}
