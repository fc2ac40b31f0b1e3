import { type AnnotationCamera, imageToScreenPoint } from './annotation-camera'
import type { Insets } from './fit-annotation-camera'
import type { ImageAnnotation } from './image-annotation'
import { NOTE_GAP, noteBoxLayout, noteScreenScale } from './note-box-layout'
import type { Size } from './spaces'

const MARGIN = 12

/** Pans as little as needed to show the whole note beside the toolbar. */
export function revealNote(
  camera: AnnotationCamera,
  viewport: Size,
  insets: Insets,
  image: Size,
  annotation: ImageAnnotation,
): AnnotationCamera {
  const box = noteBoxLayout(annotation.text, image)
  const width = box.width * noteScreenScale(box)
  const height = box.height * noteScreenScale(box)
  const start = imageToScreenPoint(annotation, camera, image)
  const top = start.y + NOTE_GAP * camera.scale
  const x = shiftInto(start.x - width / 2, width, insets.left, viewport.width)
  const y = shiftInto(top, height, insets.top, viewport.height)
  return x || y ? { ...camera, x: camera.x + x, y: camera.y + y } : camera
}

/** How far to move a span so that it lies between the limits, or starts there if it is too long. */
function shiftInto(start: number, length: number, from: number, to: number): number {
  const latestStart = Math.max(from + MARGIN, to - MARGIN - length)
  return Math.min(Math.max(start, from + MARGIN), latestStart) - start
}
