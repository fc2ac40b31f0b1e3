/*
 * Chooses the zoom and position at which the document fills the free part of the stage. The width
 * taken by the toolbar and open options becomes a reserve, which the comparison turns into a
 * workspace offset and the single canvas into an editor pan. The resulting view is remembered in
 * `fittedView`, so a later check can tell whether the view is still the fitted one.
 */
import { valuesEqual } from '../../../engine/document/records/plain-data'
import type { Size } from '../../../engine/document/records/point'
import { isSeparated } from '../gates'
import type { FittedView, Island } from '../island'
import { columnCount, WORKSPACE_LAYOUT, workspaceChrome } from './workspace-layout'
import { displayedZoom, MIN_ZOOM, setWorkspaceZoom } from './zoom'
import { commitZoomPreview } from './zoom-preview'

const TOOLBAR_GAP = 16
const SINGLE_CANVAS_VERTICAL_MARGIN = 52

/** Fits the document into the part of the stage that the toolbar and open tool options leave free. */
export async function fitWorkspace(island: Island): Promise<void> {
  commitZoomPreview(island)
  // The stage is measured only after the pending update and a frame, so that the measurement
  // reflects the current layout.
  await island.screen?.afterUpdate()
  await island.screen?.nextFrame()
  if (island.disposed) return
  island.store.setState({ workspaceOffset: { x: 0, y: 0 } })
  const layout = island.screen?.measureStage()
  if (!layout) return island.editor.zoomToFit()

  const { stage, toolbarRight } = layout
  const chromeRight = toolbarRight + TOOLBAR_GAP + toolOptionsWidth(island)
  // With the stage at 200 and the toolbar ending at 260, the reserve is 260 + 16 - 200 - 28 = 48.
  // Open options add 56, which makes 104.
  const toolbarReserve = Math.max(0, chromeRight - stage.x - WORKSPACE_LAYOUT.margin)
  if (isSeparated(island)) await fitComparison(island, stage, toolbarReserve)
  else fitSingleCanvas(island, stage, toolbarReserve)
  // Recorded last, because the fit above changes the zoom, offset and pan that are compared later.
  island.fittedView = currentView(island)
}

/** Fits again if a tool's options have opened over the image. A view that the user set stays. */
export async function uncoverFittedImage(island: Island): Promise<void> {
  const layout = island.screen?.measureStage()
  if (!layout?.canvasHost || !valuesEqual(currentView(island), island.fittedView)) return
  const imageLeft = layout.canvasHost.x + island.editor.state.panX
  const optionsRight = layout.toolbarRight + TOOLBAR_GAP + toolOptionsWidth(island)
  if (imageLeft < optionsRight) await fitWorkspace(island)
}

/** 0 unless the options are open beside the image that is painted on. */
function toolOptionsWidth(island: Island): number {
  const { repairMode, viewMode } = island.store.getState()
  const isBeside = viewMode === 'source' || columnCount(island) === 1
  return repairMode && isBeside ? WORKSPACE_LAYOUT.toolOptions : 0
}

function currentView(island: Island): FittedView {
  const { panX, panY } = island.editor.state
  const { workspaceOffset } = island.store.getState()
  return { zoom: displayedZoom(island), offset: workspaceOffset, pan: { x: panX, y: panY } }
}

function fitComparison(island: Island, stage: Size, toolbarReserve: number): Promise<void> {
  const { canvas } = island.store.getState().currentDocument
  const columns = columnCount(island)
  const chrome = workspaceChrome(columns)
  island.store.setState({ workspaceOffset: { x: toolbarReserve / 2, y: 0 } })
  // For two columns of a 6000 × 4000 image on a 900 × 800 stage with 48 reserved, the width allows
  // (852 - 80) / 12000, about 0.064, and the height (800 - 166) / 4000, about 0.16. The smaller
  // wins, and 1 keeps a small image from being enlarged.
  return setWorkspaceZoom(
    island,
    Math.min(
      (stage.width - toolbarReserve - chrome.width) / (canvas.width * columns),
      (stage.height - chrome.height) / canvas.height,
      1,
    ),
  )
}

function fitSingleCanvas(island: Island, stage: Size, toolbarReserve: number): void {
  const { editor } = island
  const { canvas } = island.store.getState().currentDocument
  editor.zoomToFit()
  // `MIN_ZOOM` is a floor for the height only; the width can still push the zoom below it.
  const zoom = Math.min(
    Math.max(MIN_ZOOM, (stage.height - 2 * SINGLE_CANVAS_VERTICAL_MARGIN) / canvas.height),
    (stage.width - toolbarReserve - 2 * WORKSPACE_LAYOUT.margin) / canvas.width,
  )
  if (zoom < editor.state.zoom) editor.setZoomAroundPoint(zoom, stage.width / 2, stage.height / 2)
  editor.pan(toolbarReserve / 2, 0)
}
