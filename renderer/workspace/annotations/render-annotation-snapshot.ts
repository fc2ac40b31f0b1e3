/*
 * Draws the visible part of an image with its arrows and notes onto a canvas and returns a PNG
 * data URL, along with the annotations mapped to that picture. The entry function checks that
 * image and viewport have a size, drops annotations without a note, and picks one view. It then
 * calls renderView with an ever smaller pixel ratio until the PNG fits the byte limit. Within a
 * pass the order is background, image, arrows, notes, then encoding. Failures are thrown with
 * messages in Chinese.
 */
import type { AnnotationCamera } from './annotation-camera'
import { arrowPaths, MARK_COLOR, markLineWidth } from './arrow-shape'
import { annotationBounds, fitAnnotationCamera } from './fit-annotation-camera'
import {
  type AnnotationSnapshot,
  hasNote,
  type ImageAnnotation,
  type SnapshotRect,
} from './image-annotation'
import {
  NOTE_GAP,
  NOTE_LINE_HEIGHT,
  NOTE_OUTLINE,
  NOTE_PADDING,
  noteBoxLayout,
  noteScreenScale,
} from './note-box-layout'
import { clampToRange, type Size } from './spaces'

/** The background around the image, on screen and in the snapshot. */
export const BACKGROUND_COLOR = '#f8f6f1'
/** Lists the CJK fonts explicitly: a canvas picks different fallbacks than the page does. */
export const NOTE_FONT_FAMILY =
  'monospace, "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", "Noto Sans SC", sans-serif'

const MAX_PIXEL_RATIO = 2
/**
 * Applies to the decoded PNG; the base64 text in the data URL is about a third longer.
 */
const MAX_SNAPSHOT_BYTES = 10 * 1024 * 1024
const VIEW_MARGIN = 12
const PNG_PREFIX = 'data:image/png;base64,'

/**
 * Renders the viewport with its arrows and notes to a PNG. Uses the current view, or the fitted
 * view if the current one would cut off an annotation or part of the image. A view too detailed for
 * the size limit is rendered with fewer pixels.
 */
export function renderAnnotationSnapshot(
  image: HTMLImageElement,
  viewport: Size,
  camera: AnnotationCamera,
  annotations: readonly ImageAnnotation[],
): AnnotationSnapshot {
  const size: Size = { width: image.naturalWidth, height: image.naturalHeight }
  // An image that failed to load can also be complete, but its natural size is then zero.
  if (!image.complete || !size.width || !size.height) {
    throw new Error('图片还未加载完成，请稍后重试。')
  }
  // A viewport under one pixel could round to an empty canvas, which has no PNG.
  if (viewport.width < 1 || viewport.height < 1) {
    throw new Error('画布不可见，请重新打开后提交。')
  }
  // Annotations that fail this test affect neither the choice of view nor the picture, and are not
  // returned.
  const noted = annotations.filter(hasNote)
  const view = showsEverything(viewport, size, camera, noted)
    ? camera
    : fitAnnotationCamera(viewport, size, noted)

  // A device ratio of 3 becomes 2, and 0.5 becomes 1. Only the loop below goes under 1.
  let ratio = clampToRange(window.devicePixelRatio || 1, 1, MAX_PIXEL_RATIO)
  for (;;) {
    const snapshot = renderView({ image, size, viewport, view, noted }, ratio)
    // Base64 holds 3 bytes in 4 characters. Padding can make this up to two bytes too high, which
    // errs towards a smaller picture.
    const bytes = (snapshot.data_url.length - PNG_PREFIX.length) * 0.75
    if (bytes <= MAX_SNAPSHOT_BYTES) return snapshot
    // The byte count grows roughly with the square of the ratio, hence the root; 0.95 leaves some
    // slack and makes every pass shrink. With 40 MiB at ratio 2, the next ratio is 2 × 0.95 × 0.5
    // = 0.95.
    ratio *= 0.95 * Math.sqrt(MAX_SNAPSHOT_BYTES / bytes)
  }
}

interface AnnotatedView {
  readonly image: HTMLImageElement
  /** The image's natural size. */
  readonly size: Size
  readonly viewport: Size
  readonly view: AnnotationCamera
  readonly noted: readonly ImageAnnotation[]
}

/** `ratio` is the number of snapshot pixels per viewport pixel. */
function renderView(
  { image, size, viewport, view, noted }: AnnotatedView,
  ratio: number,
): AnnotationSnapshot {
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(viewport.width * ratio)
  canvas.height = Math.round(viewport.height * ratio)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('无法创建批注截图，请重试。')

  // The image's place in snapshot pixels. Drawing, marks and returned coordinates share this
  // rounded rectangle, so they stay aligned.
  const rect: SnapshotRect = {
    x: Math.round(view.x * ratio),
    y: Math.round(view.y * ratio),
    width: Math.round(size.width * view.scale * ratio),
    height: Math.round(size.height * view.scale * ratio),
  }
  context.fillStyle = BACKGROUND_COLOR
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(image, rect.x, rect.y, rect.width, rect.height)

  // From here on one unit is one image pixel, with the origin at the image's top-left corner.
  context.translate(rect.x, rect.y)
  context.scale(rect.width / size.width, rect.height / size.height)
  // The ratio counts only below 1: at ratio 2 the width follows from the view scale alone, at 0.5
  // from half of it.
  const lineWidth = markLineWidth(size, view.scale * Math.min(1, ratio))
  // All arrows come before the first note, so that no arrow crosses a note's text.
  for (const annotation of noted) drawArrow(context, annotation, size, lineWidth)
  for (const annotation of noted) drawNote(context, annotation, size, view.scale)

  return {
    data_url: encodePng(canvas),
    width: canvas.width,
    height: canvas.height,
    image_rect: rect,
    annotations: mapAnnotationsToSnapshot(noted, rect, canvas),
  }
}

/** Converts the arrows from fractions of the image to fractions of the snapshot. */
export function mapAnnotationsToSnapshot(
  annotations: readonly ImageAnnotation[],
  rect: SnapshotRect,
  snapshot: Size,
): ImageAnnotation[] {
  // With the image at 100, 800 wide, in a snapshot 1000 wide, 0.5 maps to (100 + 400) / 1000 =
  // 0.5. Points beyond the snapshot move to its edge.
  const mapX = (x: number) => clampToRange((rect.x + x * rect.width) / snapshot.width)
  const mapY = (y: number) => clampToRange((rect.y + y * rect.height) / snapshot.height)
  return annotations.map((annotation) => {
    // An annotation without an end point gets its start as the end, so the result has both.
    const { x, y, endX = x, endY = y } = annotation
    return { ...annotation, x: mapX(x), y: mapY(y), endX: mapX(endX), endY: mapY(endY) }
  })
}

function showsEverything(
  viewport: Size,
  image: Size,
  camera: AnnotationCamera,
  annotations: readonly ImageAnnotation[],
): boolean {
  const bounds = annotationBounds(image, annotations, camera.scale)
  const left = camera.x + bounds.left
  const top = camera.y + bounds.top
  // Touching the margin still counts as visible: in a viewport 800 wide, the right edge may lie at
  // 788.
  return (
    left >= VIEW_MARGIN &&
    top >= VIEW_MARGIN &&
    left + bounds.width <= viewport.width - VIEW_MARGIN &&
    top + bounds.height <= viewport.height - VIEW_MARGIN
  )
}

function drawArrow(
  context: CanvasRenderingContext2D,
  arrow: ImageAnnotation,
  image: Size,
  lineWidth: number,
) {
  const { line, head } = arrowPaths(arrow, image, lineWidth)
  context.strokeStyle = MARK_COLOR
  context.fillStyle = MARK_COLOR
  context.lineWidth = lineWidth
  context.lineCap = 'round'
  context.lineJoin = 'round'
  context.stroke(new Path2D(line))
  context.fill(new Path2D(head))
}

function drawNote(
  context: CanvasRenderingContext2D,
  annotation: ImageAnnotation,
  image: Size,
  viewScale: number,
) {
  const box = noteBoxLayout(annotation.text, image)
  // Without the save and restore, the next note would be placed inside this note's scaled
  // coordinates.
  context.save()
  context.translate(annotation.x * image.width, annotation.y * image.height + NOTE_GAP)
  // Cancels the view's zoom. For font size 25 and view scale 0.5 this is 14 / 25 / 0.5 = 1.12, so
  // the text is 28 image pixels high and 14 in the viewport.
  const scale = noteScreenScale(box) / viewScale
  context.scale(scale, scale)
  context.font = `500 ${box.fontSize}px ${NOTE_FONT_FAMILY}`
  context.textAlign = 'center'
  context.strokeStyle = BACKGROUND_COLOR
  context.lineWidth = NOTE_OUTLINE * box.fontSize
  context.lineJoin = 'miter'
  context.miterLimit = 4
  const lineHeight = NOTE_LINE_HEIGHT * box.fontSize
  box.lines.forEach((line, index) => {
    // Match CSS line layout, which centers the font's ascent and descent in the line box.
    const { fontBoundingBoxAscent, fontBoundingBoxDescent } = context.measureText(line)
    // At font size 25 a line is 37.5 high, so the first middle is 8 + 18.75 = 26.75.
    const middle = NOTE_PADDING + (index + 0.5) * lineHeight
    const baseline = middle + (fontBoundingBoxAscent - fontBoundingBoxDescent) / 2
    // The outline goes first, so that the fill covers its inner half. The fill colour is the one
    // drawArrow left on the context.
    context.strokeText(line, 0, baseline)
    context.fillText(line, 0, baseline)
  })
  context.restore()
}

function encodePng(canvas: HTMLCanvasElement): string {
  let dataUrl: string
  try {
    // Throws if the canvas has drawn an image from another origin without CORS permission.
    dataUrl = canvas.toDataURL('image/png')
  } catch {
    throw new Error('图片跨域限制导致截图失败，草稿已保留，请重新加载图片。')
  }
  // A canvas that cannot be encoded gives a short URL without this prefix, which the size
  // calculation also relies on.
  if (!dataUrl.startsWith(PNG_PREFIX)) throw new Error('批注截图生成失败，草稿已保留。')
  return dataUrl
}
