import { clampToRange, type ImagePoint, type Size, type ViewportPoint } from './spaces'

/** Image pixel p appears at (x, y) + p × scale in the viewport. */
export interface AnnotationCamera {
  readonly x: number
  readonly y: number
  readonly scale: number
}

const MIN_ZOOM = 0.01
const MAX_ZOOM = 8

export function screenToImagePoint(
  point: ViewportPoint,
  camera: AnnotationCamera,
  image: Size,
): ImagePoint {
  return {
    x: (point.x - camera.x) / camera.scale / image.width,
    y: (point.y - camera.y) / camera.scale / image.height,
  }
}

export function imageToScreenPoint(
  point: ImagePoint,
  camera: AnnotationCamera,
  image: Size,
): ViewportPoint {
  return {
    x: camera.x + point.x * image.width * camera.scale,
    y: camera.y + point.y * image.height * camera.scale,
  }
}

/** Zooms so that the image pixel under `point` stays in place. */
export function zoomAbout(
  camera: AnnotationCamera,
  scale: number,
  point: ViewportPoint,
): AnnotationCamera {
  const zoom = clampToRange(scale, MIN_ZOOM, MAX_ZOOM)
  const factor = zoom / camera.scale
  return {
    x: point.x - (point.x - camera.x) * factor,
    y: point.y - (point.y - camera.y) * factor,
    scale: zoom,
  }
}
