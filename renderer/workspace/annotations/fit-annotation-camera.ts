import type { AnnotationCamera } from './annotation-camera'
import { arrowControlPoint } from './arrow-shape'
import type { ImageAnnotation } from './image-annotation'
import { NOTE_GAP, noteBoxLayout, noteScreenScale } from './note-box-layout'
import { clampToRange, type Size } from './spaces'

const FIT_MARGIN = 24

/** Viewport pixels from the image's top left corner. */
interface AnnotationBounds extends Size {
  readonly left: number
  readonly top: number
}

/** Free room at the sides of the viewport that something else covers. */
interface Insets {
  readonly left: number
  readonly top: number
}

/**
 * Something to keep in view along one axis: a place in image pixels, which moves with the zoom,
 * and the viewport pixels beside it that a note takes at any zoom.
 */
interface Landmark {
  readonly at: number
  readonly before: number
  readonly after: number
}

/** What the image and its annotations cover at the scale. */
export function annotationBounds(
  image: Size,
  annotations: readonly ImageAnnotation[],
  scale: number,
): AnnotationBounds {
  const { across, down } = landmarks(image, annotations)
  const horizontal = span(across, scale)
  const vertical = span(down, scale)
  return {
    left: horizontal.start,
    top: vertical.start,
    width: horizontal.end - horizontal.start,
    height: vertical.end - vertical.start,
  }
}

/** Centres the image with its annotations and shows them as large as they fit. */
export function fitAnnotationCamera(
  viewport: Size,
  image: Size,
  annotations: readonly ImageAnnotation[],
): AnnotationCamera {
  const width = viewport.width - 2 * FIT_MARGIN
  const height = viewport.height - 2 * FIT_MARGIN
  const { across, down } = landmarks(image, annotations)
  const withNotes = Math.min(largestScale(across, width), largestScale(down, height))
  // Notes keep their size: in a very small viewport they must not crowd out the image.
  const withoutNotes = Math.min(width / image.width, height / image.height)
  const scale = clampToRange(Math.max(withNotes, withoutNotes / 2), 0.01, 4)
  const bounds = annotationBounds(image, annotations, scale)
  return {
    x: (viewport.width - bounds.width) / 2 - bounds.left,
    y: (viewport.height - bounds.height) / 2 - bounds.top,
    scale,
  }
}

/** Fits into the part of the viewport that the tool bar leaves free. */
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
  const across: Landmark[] = [bare(0), bare(image.width)]
  const down: Landmark[] = [bare(0), bare(image.height)]
  for (const annotation of annotations) {
    const { x, y, endX = x, endY = y, text } = annotation
    const bend = arrowControlPoint(annotation)
    const box = noteBoxLayout(text, image)
    const halfWidth = (box.width * noteScreenScale(box)) / 2
    const height = box.height * noteScreenScale(box)
    across.push(
      { at: x * image.width, before: halfWidth, after: halfWidth },
      bare(endX * image.width),
      bare(bend.x * image.width),
    )
    down.push(
      bare(y * image.height),
      { at: y * image.height + NOTE_GAP, before: 0, after: height },
      bare(endY * image.height),
      bare(bend.y * image.height),
    )
  }
  return { across, down }
}

function bare(at: number): Landmark {
  return { at, before: 0, after: 0 }
}

function span(landmarks: readonly Landmark[], scale: number): { start: number; end: number } {
  return {
    start: Math.min(...landmarks.map(({ at, before }) => at * scale - before)),
    end: Math.max(...landmarks.map(({ at, after }) => at * scale + after)),
  }
}

/** The largest scale at which every two landmarks fit into the room together. */
function largestScale(landmarks: readonly Landmark[], room: number): number {
  let scale = Number.POSITIVE_INFINITY
  for (const first of landmarks) {
    for (const second of landmarks) {
      if (second.at <= first.at) continue
      scale = Math.min(scale, (room - first.before - second.after) / (second.at - first.at))
    }
  }
  return scale
}
