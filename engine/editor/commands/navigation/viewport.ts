import { absoluteBoundsOfNodes, boundsOfRects } from '../../../document/geometry/bounds'
import { existingNodes } from '../../../document/graph/traversal'
import { clamp } from '../../../document/records/clamp'
import { valuesEqual } from '../../../document/records/plain-data'
import type { BoundsRect, PagePoint, ScreenPoint } from '../../../document/records/point'
import type { Viewport } from '../../../document/records/state/editor-state'
import { screenToCanvas as screenToPage } from '../../../render/scene/camera'
import type { EditorCommandContext } from '../../command-context'

const MIN_ZOOM = 0.02
const MAX_ZOOM = 256
/** The wheel delta that would zoom by a factor of e. */
const WHEEL_DELTA_SCALE = 50
const MAX_WHEEL_STEP = 0.25
/** The margin around fitted content, in page units. */
const FIT_MARGIN = 80

export function currentViewport({ state: { panX, panY, zoom } }: EditorCommandContext): Viewport {
  return { panX, panY, zoom }
}

function setViewport(context: EditorCommandContext, viewport: Viewport): void {
  const oldViewport = currentViewport(context)
  Object.assign(context.state, viewport)
  context.requestRepaint()
  if (!valuesEqual(viewport, oldViewport))
    context.emitEditorEvent('viewport:changed', viewport, oldViewport)
}

function screenCenter(context: EditorCommandContext): ScreenPoint {
  const { width, height } = context.getViewportSize()
  return { x: width / 2, y: height / 2 }
}

export function screenToCanvas({ state }: EditorCommandContext, x: number, y: number): PagePoint {
  return screenToPage(state, x, y)
}

/** The page point in the middle of the view. */
export function viewportCenter(context: EditorCommandContext): PagePoint {
  const { x, y } = screenCenter(context)
  return screenToCanvas(context, x, y)
}

/** Zooms so that the page point under the screen point stays in place. */
export function setZoomAroundPoint(
  context: EditorCommandContext,
  level: number,
  screenX: number,
  screenY: number,
): void {
  const { panX, panY } = context.state
  const zoom = clamp(level, MIN_ZOOM, MAX_ZOOM)
  const factor = zoom / context.state.zoom
  setViewport(context, {
    // Written as an offset, so that an unchanged zoom leaves the pan exactly as it is.
    panX: panX + (screenX - panX) * (1 - factor),
    panY: panY + (screenY - panY) * (1 - factor),
    zoom,
  })
}

/** Zooms by a wheel delta; a positive one zooms out. */
export function applyZoom(
  context: EditorCommandContext,
  delta: number,
  screenX: number,
  screenY: number,
): void {
  const factor = clamp(Math.exp(-delta / WHEEL_DELTA_SCALE), 1 - MAX_WHEEL_STEP, 1 + MAX_WHEEL_STEP)
  setZoomAroundPoint(context, context.state.zoom * factor, screenX, screenY)
}

/** Pans by a distance in screen pixels. */
export function pan(context: EditorCommandContext, dx: number, dy: number): void {
  const { panX, panY, zoom } = context.state
  setViewport(context, { panX: panX + dx, panY: panY + dy, zoom })
}

export function zoomToLevel(context: EditorCommandContext, level: number): void {
  const { x, y } = screenCenter(context)
  setZoomAroundPoint(context, level, x, y)
}

export function zoomTo100(context: EditorCommandContext): void {
  zoomToLevel(context, 1)
}

/** Centers the bounds with a margin, at 100 % at most. */
export function zoomToBounds(
  context: EditorCommandContext,
  minX: number,
  minY: number,
  maxX: number,
  maxY: number,
): void {
  const { width, height } = context.getViewportSize()
  const zoom = Math.min(
    width / (maxX - minX + 2 * FIT_MARGIN),
    height / (maxY - minY + 2 * FIT_MARGIN),
    1,
  )
  // A hidden canvas has no size, and a zoom of 0 would make every later pan NaN.
  if (zoom <= 0) return
  setViewport(context, {
    panX: (width - (minX + maxX) * zoom) / 2,
    panY: (height - (minY + maxY) * zoom) / 2,
    zoom,
  })
}

function zoomToRect(context: EditorCommandContext, { x, y, width, height }: BoundsRect): void {
  zoomToBounds(context, x, y, x + width, y + height)
}

export function zoomToFit(context: EditorCommandContext): void {
  const children = context.graph.getChildren(context.state.currentPageId)
  if (children.length > 0) zoomToRect(context, boundsOfRects(children))
}

export function zoomToSelection(context: EditorCommandContext): void {
  const { graph, state } = context
  const nodes = existingNodes(graph, state.selectedIds)
  if (nodes.length > 0)
    zoomToRect(
      context,
      absoluteBoundsOfNodes(nodes, (id) => graph.getBoxOrigin(id)),
    )
}
