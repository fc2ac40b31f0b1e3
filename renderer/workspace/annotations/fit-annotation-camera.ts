import type { AnnotationCamera } from './annotation-camera'
import { arrowControlPoint } from './arrow-shape'
import type { ImageAnnotation } from './image-annotation'
import { NOTE_GAP, noteBoxLayout, noteScreenScale } from './note-box-layout'
import { clampToRange, type Size } from './spaces'

const FIT_MARGIN = 24

/** Bounds in viewport pixels, relative to the image's top-left corner. */
interface AnnotationBounds extends Size {
  readonly left: number
  readonly top: number
}

/** The margins of the viewport that overlays cover. */
export interface Insets {
  readonly left: number
  readonly top: number
}

/**
 * A position to keep in view along one axis. `at` is in image pixels and scales with the zoom;
 * `before` and `after` are the viewport pixels that a note needs around it at any zoom.
 */
interface Landmark {
  readonly at: number
  readonly before: number
  readonly after: number
}

/** The bounds of the image and its annotations at the given scale. */
export function annotationBounds(
  image: Size,
  annotations: readonly ImageAnnotation[],
  scale: number,
): AnnotationBounds {
  const { xLandmarks, yLandmarks } = landmarks(image, annotations)
  const horizontal = span(xLandmarks, scale)
  const vertical = span(yLandmarks, scale)
  return {
    left: horizontal.start,
    top: vertical.start,
    width: horizontal.end - horizontal.start,
    height: vertical.end - vertical.start,
  }
}

/** Centers the image and its annotations at the largest scale that fits. */
export function fitAnnotationCamera(
  viewport: Size,
  image: Size,
  annotations: readonly ImageAnnotation[],
): AnnotationCamera {
  const width = viewport.width - 2 * FIT_MARGIN
  const height = viewport.height - 2 * FIT_MARGIN
  const { xLandmarks, yLandmarks } = landmarks(image, annotations)
  const withNotes = Math.min(largestScale(xLandmarks, width), largestScale(yLandmarks, height))
  // Notes do not scale, so in a tiny viewport they would otherwise crowd out the image.
  const withoutNotes = Math.min(width / image.width, height / image.height)
  const scale = clampToRange(Math.max(withNotes, withoutNotes / 2), 0.01, 4)
  const bounds = annotationBounds(image, annotations, scale)
  return {
    x: (viewport.width - bounds.width) / 2 - bounds.left,
    y: (viewport.height - bounds.height) / 2 - bounds.top,
    scale,
  }
}

/** Fits into the part of the viewport that the toolbar leaves free. */
export function fitCameraBesideOverlays(
  viewport: Size,
  insets: Insets,
  image: Size,
  annotations: readonly ImageAnnotation[],
): AnnotationCamera {
  const free = {
    width: Math.max(1, viewport.width - insets.left),
    height: Math.max(1, viewport.height - insets.top),
  }
  const camera = fitAnnotationCamera(free, image, annotations)
  return { ...camera, x: camera.x + insets.left, y: camera.y + insets.top }
}

function landmarks(image: Size, annotations: readonly ImageAnnotation[]) {
  const xLandmarks: Landmark[] = [pointLandmark(0), pointLandmark(image.width)]
  const yLandmarks: Landmark[] = [pointLandmark(0), pointLandmark(image.height)]
  for (const annotation of annotations) {
    const { x, y, endX = x, endY = y, text } = annotation
    const control = arrowControlPoint(annotation)
    const box = noteBoxLayout(text, image)
    const halfWidth = (box.width * noteScreenScale(box)) / 2
    const height = box.height * noteScreenScale(box)
    xLandmarks.push(
      { at: x * image.width, before: halfWidth, after: halfWidth },
      pointLandmark(endX * image.width),
      pointLandmark(control.x * image.width),
    )
    yLandmarks.push(
      pointLandmark(y * image.height),
      { at: y * image.height + NOTE_GAP, before: 0, after: height },
      pointLandmark(endY * image.height),
      pointLandmark(control.y * image.height),
    )
  }
  return { xLandmarks, yLandmarks }
}

function pointLandmark(at: number): Landmark {
  return { at, before: 0, after: 0 }
}

function span(landmarks: readonly Landmark[], scale: number): { start: number; end: number } {
  return {
    start: Math.min(...landmarks.map(({ at, before }) => at * scale - before)),
    end: Math.max(...landmarks.map(({ at, after }) => at * scale + after)),
  }
}

/** The largest scale at which every pair of landmarks fits within `availableSize`. */
function largestScale(landmarks: readonly Landmark[], availableSize: number): number {
  let scale = Number.POSITIVE_INFINITY
  for (const first of landmarks) {
    for (const second of landmarks) {
      if (second.at <= first.at) continue
      scale = Math.min(
        scale,
        (availableSize - first.before - second.after) / (second.at - first.at),
      )
    }
  }
  return scale
}
