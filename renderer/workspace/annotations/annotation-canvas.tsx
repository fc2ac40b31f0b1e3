/*
 * Turns pointer input into new arrows, camera moves and selection changes over an image. The
 * caller owns the annotations, camera and selection; only the running gesture is local state, from
 * press to release or cancel. Pointer positions are first made relative to the canvas, then
 * converted through the camera into fractions of the image size, which is how arrows are stored.
 * Marks are drawn inside the transformed layer, while notes lie outside it and receive the camera
 * themselves.
 */
import {
  type KeyboardEvent,
  type PointerEvent,
  type Ref,
  type RefObject,
  useId,
  useState,
} from 'react'
import { type AnnotationCamera, screenToImagePoint } from './annotation-camera'
import { AnnotationMarks } from './annotation-marks'
import { AnnotationNote } from './annotation-note'
import type { AnnotationTool } from './annotation-toolbar'
import type { ImageAnnotation } from './image-annotation'
import { BACKGROUND_COLOR } from './render-annotation-snapshot'
import type { Size, ViewportPoint } from './spaces'
import { isControl, pointIn } from './use-annotation-camera'

/**
 * Measured on screen, so the same hand movement counts as an arrow at each zoom level.
 */
const MIN_ARROW_SCREEN_PIXELS = 5

/**
 * A pan keeps the camera and pointer position from its start; a drawing keeps the unfinished
 * arrow, which is not yet among the annotations.
 */
type Gesture =
  | { readonly kind: 'drawing'; readonly arrow: ImageAnnotation }
  | { readonly kind: 'panning'; readonly from: ViewportPoint; readonly camera: AnnotationCamera }

/** The image with its arrows and notes, and the pointer gestures on them. */
export function AnnotationCanvas({
  ref,
  imageRef,
  source,
  image,
  annotations,
  camera,
  tool,
  selectedId,
  locked,
  failed,
  onImageLoad,
  onImageError,
  onAnnotationsChange,
  onCameraChange,
  onNoteEdit,
  onSelect,
  onDelete,
}: {
  ref: RefObject<HTMLDivElement | null>
  imageRef: Ref<HTMLImageElement>
  source: { readonly url: string; readonly alt: string }
  /** `undefined` until the image has loaded. */
  image: Size | undefined
  annotations: readonly ImageAnnotation[]
  camera: AnnotationCamera
  tool: AnnotationTool
  selectedId: string | undefined
  locked: boolean
  failed: boolean
  onImageLoad: (size: Size) => void
  onImageError: () => void
  onAnnotationsChange: (annotations: readonly ImageAnnotation[]) => void
  onCameraChange: (camera: AnnotationCamera) => void
  /** A note takes the focus or its text changes. */
  onNoteEdit: (annotation: ImageAnnotation) => void
  onSelect: (id: string | undefined) => void
  onDelete: () => void
}) {
  // Tells apart arrows made by different mounted canvases, while the time in the id tells apart
  // those of one canvas.
  const editorToken = useId()
  const [gesture, setGesture] = useState<Gesture>()
  const pendingArrow = gesture?.kind === 'drawing' ? gesture.arrow : undefined

  function handlePointerDown(event: PointerEvent<HTMLDivElement>) {
    if (locked || !image || event.button !== 0 || isControl(event.target)) return
    // Capture keeps the move and release events coming here when the pointer leaves the canvas
    // during a drag.
    event.currentTarget.setPointerCapture(event.pointerId)
    const point = pointIn(event.currentTarget.getBoundingClientRect(), event)
    if (tool === 'select') onSelect(undefined)
    if (tool === 'pan') setGesture({ kind: 'panning', from: point, camera })
    if (tool === 'annotate') {
      const { x, y } = screenToImagePoint(point, camera, image)
      const id = `${editorToken}-${Date.now()}`
      // Tail and tip start at the same point; moves change only the tip, so a plain click leaves
      // an arrow of length zero.
      const arrow: ImageAnnotation = { id, tool: 'arrow', x, y, endX: x, endY: y, text: '' }
      setGesture({ kind: 'drawing', arrow })
    }
  }

  function handlePointerMove(event: PointerEvent<HTMLDivElement>) {
    if (locked || !image || !gesture) return
    const point = pointIn(event.currentTarget.getBoundingClientRect(), event)
    if (gesture.kind === 'drawing') {
      setGesture({ kind: 'drawing', arrow: withTip(gesture.arrow, point, camera, image) })
    } else {
      // Works from the camera at the press, not the latest one, so moves do not add up twice. With
      // a start camera x of 20 and a drag from 100 to 130, x becomes 20 + 130 - 100 = 50.
      onCameraChange({
        ...gesture.camera,
        x: gesture.camera.x + point.x - gesture.from.x,
        y: gesture.camera.y + point.y - gesture.from.y,
      })
    }
  }

  function handlePointerUp(event: PointerEvent<HTMLDivElement>) {
    // Comes before the checks so that the gesture also ends when the canvas was locked during the
    // drag; that arrow is then dropped. `gesture` below still holds this render's value.
    setGesture(undefined)
    if (locked || !image || gesture?.kind !== 'drawing') return
    const point = pointIn(event.currentTarget.getBoundingClientRect(), event)
    // Takes the tip from the release itself, which may lie beyond the last move.
    const arrow = withTip(gesture.arrow, point, camera, image)
    if (screenLength(arrow, camera, image) < MIN_ARROW_SCREEN_PIXELS) return
    onAnnotationsChange([...annotations, arrow])
    onSelect(arrow.id)
  }

  function handleArrowPress(id: string, event: PointerEvent) {
    if (locked || event.button !== 0) return
    // Otherwise the press would reach the canvas handler, which clears the selection in the select
    // tool.
    event.stopPropagation()
    onSelect(id)
    // Delete and Backspace are handled by the canvas, so it needs the focus after an arrow is
    // selected.
    ref.current?.focus()
  }

  function handleKeyDown(event: KeyboardEvent) {
    // Keys pressed inside a control stay with it, so erasing a character there does not delete the
    // annotation.
    if (isControl(event.target) || (event.key !== 'Delete' && event.key !== 'Backspace')) return
    event.preventDefault()
    onDelete()
  }

  return (
    <div
      ref={ref}
      className={`annotation-canvas mode-${tool}`}
      style={{ background: BACKGROUND_COLOR }}
      role="application"
      aria-label="图片批注画布"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: needs the focus for the Delete key
      tabIndex={0}
      onPointerDown={handlePointerDown}
      onPointerMove={handlePointerMove}
      onPointerUp={handlePointerUp}
      onPointerCancel={() => setGesture(undefined)}
      onKeyDown={handleKeyDown}
    >
      <div
        className="annotation-world"
        style={{
          ...image,
          transform: `translate(${camera.x}px, ${camera.y}px) scale(${camera.scale})`,
          visibility: image ? undefined : 'hidden',
        }}
      >
        <img
          ref={imageRef}
          src={source.url}
          alt={source.alt || '待批注候选图'}
          draggable={false}
          onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) => {
            // A zero size is not reported, because converting a pointer position divides by width
            // and height.
            if (width && height) onImageLoad({ width, height })
          }}
          onError={onImageError}
        />
        {image && (
          <AnnotationMarks
            image={image}
            annotations={pendingArrow ? [...annotations, pendingArrow] : annotations}
            scale={camera.scale}
            selectedId={selectedId}
            onPress={tool === 'select' ? handleArrowPress : undefined}
          />
        )}
      </div>
      {image &&
        annotations.map((annotation, index) => (
          <AnnotationNote
            key={annotation.id}
            annotation={annotation}
            label={`批注 ${index + 1} 内容`}
            image={image}
            camera={camera}
            disabled={locked}
            readOnly={tool === 'pan'}
            autoFocus={tool === 'annotate' && annotation.id === selectedId}
            onFocus={() => {
              onSelect(annotation.id)
              onNoteEdit(annotation)
            }}
            onTextChange={(text) => {
              // The same edited object goes into the list and to `onNoteEdit`; the other
              // annotations keep their identity.
              const edited = { ...annotation, text }
              onAnnotationsChange(
                annotations.map((other) => (other === annotation ? edited : other)),
              )
              onNoteEdit(edited)
            }}
          />
        ))}
      {!image && !failed && (
        <p className="annotation-loading" role="status">
          正在加载图片…
        </p>
      )}
    </div>
  )
}

/**
 * Returns a copy with a new tip and leaves the tail as it was. The tip is not clamped, so it can
 * fall outside 0 to 1 when the pointer is off the image.
 */
function withTip(
  arrow: ImageAnnotation,
  point: ViewportPoint,
  camera: AnnotationCamera,
  image: Size,
): ImageAnnotation {
  const tip = screenToImagePoint(point, camera, image)
  return { ...arrow, endX: tip.x, endY: tip.y }
}

/**
 * Scales the fractions to image pixels, then to the screen. A horizontal arrow over 0.01 of an 800
 * pixel wide image is 8 pixels long at scale 1 but 4 at scale 0.5, too short to keep.
 */
function screenLength(arrow: ImageAnnotation, camera: AnnotationCamera, image: Size): number {
  // An arrow without an end counts as length zero.
  const { x, y, endX = x, endY = y } = arrow
  return Math.hypot((endX - x) * image.width, (endY - y) * image.height) * camera.scale
}
