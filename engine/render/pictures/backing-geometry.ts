import { clamp } from '../../document/records/clamp'
import type { BoundsRect, Size } from '../../document/records/point'
import type { Viewport } from '../../document/records/state/editor-state'
import type { Camera } from '../scene/camera'

const PIXEL_BUDGET = 16_000_000
const MAX_OVERSCAN = 3
const ZOOM_TOLERANCE = 0.0001

/** The view of the page that a backing image holds, in CSS pixels. */
export interface BackingGeometry extends Viewport, Size {
  dpr: number
}

/** The camera's view with a margin on every side, as wide as the pixel budget allows. */
export function backingGeometryFor({
  panX,
  panY,
  zoom,
  dpr,
  viewportWidth,
  viewportHeight,
}: Camera): BackingGeometry {
  const devicePixels = viewportWidth * viewportHeight * dpr ** 2
  const overscan =
    devicePixels > 0 ? clamp(Math.sqrt(PIXEL_BUDGET / devicePixels), 1, MAX_OVERSCAN) : 1
  // The margin is whole device pixels, or the image would be resampled and blurred even at rest.
  const margin = (length: number) => Math.floor(((length * (overscan - 1)) / 2) * dpr) / dpr
  return {
    panX: panX + margin(viewportWidth),
    panY: panY + margin(viewportHeight),
    width: Math.max(1, Math.ceil(viewportWidth * overscan)),
    height: Math.max(1, Math.ceil(viewportHeight * overscan)),
    zoom,
    dpr,
  }
}

export function sameGeometry(a: BackingGeometry, b: BackingGeometry): boolean {
  return a.panX === b.panX && a.panY === b.panY && a.zoom === b.zoom && a.dpr === b.dpr
}

/** Where the image lies on the screen under the camera. */
export function backingScreenRect(backing: BackingGeometry, camera: Camera): BoundsRect {
  const scale = camera.zoom / backing.zoom
  return {
    x: camera.panX - backing.panX * scale,
    y: camera.panY - backing.panY * scale,
    width: backing.width * scale,
    height: backing.height * scale,
  }
}

export function coversViewport(backing: BackingGeometry, camera: Camera): boolean {
  const { x, y, width, height } = backingScreenRect(backing, camera)
  return (
    x <= 0 && y <= 0 && x + width >= camera.viewportWidth && y + height >= camera.viewportHeight
  )
}

export function hasCameraZoom(backing: BackingGeometry, camera: Camera): boolean {
  return Math.abs(backing.zoom - camera.zoom) <= ZOOM_TOLERANCE
}
