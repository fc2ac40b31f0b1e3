import { clamp } from '../../../engine/document/records/clamp'
import type { Island } from '../island'
import { surfaceOf } from '../state'
import { cropViewport } from './crop-viewport'
import { columnCount, WORKSPACE_LAYOUT, workspaceSize } from './workspace-layout'

interface Span {
  start: number
  length: number
}

/**
 * Pans to the image of the view that was just switched to, if that is mostly off the stage. It then
 * lies where the other panel's image was, so the user goes on looking at the same place.
 */
export async function revealCurrentImage(island: Island): Promise<void> {
  const layout = island.screen?.measureStage()
  const { viewMode, workspaceOffset, workspaceZoom, currentDocument } = island.store.getState()
  if (!layout?.canvasHost) return
  const { stage, canvasHost } = layout
  const { width, height } = currentDocument.canvas
  const panelDistance =
    columnCount(island) === 2 ? workspaceSize(island).columnWidth + WORKSPACE_LAYOUT.columnGap : 0
  const x = shiftIntoView(
    { start: canvasHost.x, length: width * workspaceZoom },
    { start: stage.x, length: stage.width },
    surfaceOf(viewMode) === 'source' ? panelDistance : -panelDistance,
  )
  const y = shiftIntoView(
    { start: canvasHost.y, length: height * workspaceZoom },
    { start: stage.y, length: stage.height },
    0,
  )
  if (x === 0 && y === 0) return
  island.store.setState({
    workspaceOffset: { x: workspaceOffset.x + x, y: workspaceOffset.y + y },
  })
  await island.screen?.afterUpdate()
  cropViewport(island)
}

/** 0 if at least half of what fits on the stage is there; else about `preferredShift`. */
function shiftIntoView(image: Span, stage: Span, preferredShift: number): number {
  const stageEnd = stage.start + stage.length
  const shownLength =
    Math.min(image.start + image.length, stageEnd) - Math.max(image.start, stage.start)
  if (shownLength >= Math.min(image.length, stage.length) / 2) return 0
  const startAtEnd = stageEnd - image.length
  const start = clamp(
    image.start + preferredShift,
    Math.min(stage.start, startAtEnd),
    Math.max(stage.start, startAtEnd),
  )
  return start - image.start
}
