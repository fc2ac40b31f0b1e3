/*
 * Works out which part of the image the live canvas covers in the comparison, and moves the editor
 * to match. `cropViewport` derives the crop from the zoomed image size and the measured stage,
 * stores it as `viewportCrop`, and then commits it. The order matters, since the commit reads the
 * crop back from the store and pans the editor by its negated corner.
 */
import { clamp } from '../../../engine/document/records/clamp'
import type { Point, Size } from '../../../engine/document/records/point'
import { isSeparated } from '../gates'
import type { Island, StageLayout } from '../island'
import type { ViewportCrop } from '../state'

const MAX_UNCROPPED_DEVICE_PIXELS = 8_000_000
const CROP_MARGIN = 64

/** Lays the live canvas out for the workspace zoom: over the whole image, or its visible part. */
export function cropViewport(island: Island): void {
  if (island.disposed || !isSeparated(island)) return
  const { currentDocument, workspaceZoom } = island.store.getState()
  const { width, height } = currentDocument.canvas
  const image = { width: width * workspaceZoom, height: height * workspaceZoom }
  island.store.setState({ viewportCrop: cropFor(image, island.screen?.measureStage()) })
  commitEditorViewport(island)
}

/** Makes the editor's zoom and pan those of the workspace and its crop. */
export function commitEditorViewport(island: Island): void {
  const { workspaceZoom, viewportCrop } = island.store.getState()
  island.store.setState({ committedZoom: workspaceZoom })
  // The zoom comes before the pan: zooming may itself move the pan, and `panEditorTo` works from
  // the pan it finds.
  island.editor.setZoomAroundPoint(workspaceZoom, 0, 0)
  panEditorTo(island, { x: -viewportCrop.x, y: -viewportCrop.y })
}

export function panEditorTo({ editor }: Island, { x, y }: Point): void {
  editor.pan(x - editor.state.panX, y - editor.state.panY)
}

export function onDevicePixel({ x, y }: Point, pixelRatio: number): Point {
  return { x: Math.round(x * pixelRatio) / pixelRatio, y: Math.round(y * pixelRatio) / pixelRatio }
}

export function onStageResized(island: Island): void {
  const { stageResizeCount, viewportCrop, zoomPreviewing, workspacePan } = island.store.getState()
  island.store.setState({ stageResizeCount: stageResizeCount + 1 })
  // A zoom preview or a pan in progress keeps its crop for now; `endWorkspacePan` crops again when
  // the pan ends.
  if (viewportCrop.cropped && !zoomPreviewing && !workspacePan) cropViewport(island)
}

function cropFor(image: Size, layout: StageLayout | null | undefined): ViewportCrop {
  if (
    !layout ||
    image.width * image.height * layout.pixelRatio ** 2 <= MAX_UNCROPPED_DEVICE_PIXELS
  ) {
    return { x: 0, y: 0, ...image, cropped: false }
  }
  const { stage } = layout
  // With its panel hidden the canvas still exists, and must not grow to the whole image.
  const canvasHost = layout.canvasHost ?? stage
  const corner = {
    x: clamp(stage.x - canvasHost.x - CROP_MARGIN, 0, image.width - 1),
    y: clamp(stage.y - canvasHost.y - CROP_MARGIN, 0, image.height - 1),
  }
  const { x, y } = onDevicePixel(corner, layout.pixelRatio)
  // A stage 900 wide allows a crop of at most 900 + 2 × 64 = 1028. The lower bound of 1 still
  // holds when rounding has put the corner on the image's far edge.
  return {
    x,
    y,
    width: clamp(image.width - x, 1, stage.width + 2 * CROP_MARGIN),
    height: clamp(image.height - y, 1, stage.height + 2 * CROP_MARGIN),
    cropped: true,
  }
}
