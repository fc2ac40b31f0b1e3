import type { Canvas } from 'canvaskit-wasm'
import { Matrix3 } from '../../document/geometry/matrix3'
import { absoluteTransform, nodeHandlePoints } from '../../document/geometry/node-transform'
import type { LocalPoint, PagePoint, ScreenPoint, Size } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import type { Viewport } from '../../document/records/state/editor-state'
import { withSavedCanvas } from '../library/canvas-state'
import { applyViewport } from '../scene/camera'
import type { OverlayPass } from './overlay-pass'

export function pageToScreen({ panX, panY, zoom }: Viewport, { x, y }: PagePoint): ScreenPoint {
  return { x: x * zoom + panX, y: y * zoom + panY }
}

export function localToScreen(pass: OverlayPass, node: SceneNode, point: LocalPoint): ScreenPoint {
  return pageToScreen(pass.viewport, Matrix3.mapPoint(absoluteTransform(node, pass.graph), point))
}

/** The corners of the node's box on the screen, in outline order. */
export function getRotatedCorners(
  { graph, viewport }: OverlayPass,
  node: SceneNode,
): ScreenPoint[] {
  const { nw, ne, se, sw } = nodeHandlePoints(node, graph)
  return [nw, ne, se, sw].map((corner) => pageToScreen(viewport, corner))
}

/**
 * Runs `draw` with the origin and axes of the node's box, but with screen pixels as the unit, so
 * that widths and dashes don't depend on the zoom. `draw` gets the box's size in that unit.
 */
export function withNodeAxes(
  { graph, viewport }: OverlayPass,
  canvas: Canvas,
  node: SceneNode,
  draw: (size: Size) => void,
): void {
  const { zoom } = viewport
  withSavedCanvas(canvas, () => {
    applyViewport(canvas, viewport)
    canvas.concat(absoluteTransform(node, graph))
    canvas.scale(1 / zoom, 1 / zoom)
    draw({ width: node.width * zoom, height: node.height * zoom })
  })
}
