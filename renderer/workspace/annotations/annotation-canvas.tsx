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
import { GROUND_COLOR } from './render-annotation-snapshot'
import type { Size, ViewportPoint } from './spaces'
import { isControl, pointIn } from './use-annotation-camera'

const SHORTEST_ARROW_SCREEN_PIXELS = 5

type Gesture =
  | { readonly kind: 'drawing'; readonly arrow: ImageAnnotation }
  | { readonly kind: 'panning'; readonly from: ViewportPoint; readonly camera: AnnotationCamera }

/** The image with its arrows and notes, and what the pointer does to them. */
export function AnnotationCanvas({
  ref,
  picture,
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
  onSelect,
  onDelete,
}: {
  ref: RefObject<HTMLDivElement | null>
  picture: Ref<HTMLImageElement>
  source: { readonly url: string; readonly alt: string }
  /** Missing until the image has loaded. */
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
  onSelect: (id: string | undefined) => void
  onDelete: () => void
}) {
  const editorToken = useId()
  const [gesture, setGesture] = useState<Gesture>()
  const drawn = gesture?.kind === 'drawing' ? gesture.arrow : undefined

  function press(event: PointerEvent<HTMLDivElement>) {
    if (locked || !image || event.button !== 0 || isControl(event.target)) return
    event.currentTarget.setPointerCapture(event.pointerId)
    const point = pointIn(event.currentTarget.getBoundingClientRect(), event)
    if (tool === 'select') onSelect(undefined)
    if (tool === 'pan') setGesture({ kind: 'panning', from: point, camera })
    if (tool === 'annotate') {
      const { x, y } = screenToImagePoint(point, camera, image)
      const id = `${editorToken}-${Date.now()}`
      const arrow: ImageAnnotation = { id, tool: 'arrow', x, y, endX: x, endY: y, text: '' }
      setGesture({ kind: 'drawing', arrow })
    }
  }

  function move(event: PointerEvent<HTMLDivElement>) {
    if (locked || !image || !gesture) return
    const point = pointIn(event.currentTarget.getBoundingClientRect(), event)
    if (gesture.kind === 'drawing') {
      setGesture({ kind: 'drawing', arrow: withTip(gesture.arrow, point, camera, image) })
    } else {
      onCameraChange({
        ...gesture.camera,
        x: gesture.camera.x + point.x - gesture.from.x,
        y: gesture.camera.y + point.y - gesture.from.y,
      })
    }
  }

  function release(event: PointerEvent<HTMLDivElement>) {
    setGesture(undefined)
    if (locked || !image || gesture?.kind !== 'drawing') return
    const point = pointIn(event.currentTarget.getBoundingClientRect(), event)
    const arrow = withTip(gesture.arrow, point, camera, image)
    if (screenLength(arrow, camera, image) < SHORTEST_ARROW_SCREEN_PIXELS) return
    onAnnotationsChange([...annotations, arrow])
    onSelect(arrow.id)
  }

  function pressArrow(id: string, event: PointerEvent) {
    if (locked || event.button !== 0) return
    event.stopPropagation()
    onSelect(id)
    ref.current?.focus()
  }

  function pressKey(event: KeyboardEvent) {
    if (isControl(event.target) || (event.key !== 'Delete' && event.key !== 'Backspace')) return
    event.preventDefault()
    onDelete()
  }

  return (
    <div
      ref={ref}
      className={`annotation-canvas mode-${tool}`}
      style={{ background: GROUND_COLOR }}
      role="application"
      aria-label="图片批注画布"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: arrows are deleted with the keyboard here
      tabIndex={0}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={() => setGesture(undefined)}
      onKeyDown={pressKey}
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
          ref={picture}
          src={source.url}
          alt={source.alt || '待批注候选图'}
          draggable={false}
          onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) => {
            if (width && height) onImageLoad({ width, height })
          }}
          onError={onImageError}
        />
        {image && (
          <AnnotationMarks
            image={image}
            annotations={drawn ? [...annotations, drawn] : annotations}
            scale={camera.scale}
            selectedId={selectedId}
            onPress={tool === 'select' ? pressArrow : undefined}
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
            takesFocus={tool === 'annotate' && annotation.id === selectedId}
            onFocus={() => onSelect(annotation.id)}
            onTextChange={(text) =>
              onAnnotationsChange(
                annotations.map((other) => (other === annotation ? { ...other, text } : other)),
              )
            }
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

function withTip(
  arrow: ImageAnnotation,
  point: ViewportPoint,
  camera: AnnotationCamera,
  image: Size,
): ImageAnnotation {
  const tip = screenToImagePoint(point, camera, image)
  return { ...arrow, endX: tip.x, endY: tip.y }
}

function screenLength(arrow: ImageAnnotation, camera: AnnotationCamera, image: Size): number {
  const { x, y, endX = x, endY = y } = arrow
  return Math.hypot((endX - x) * image.width, (endY - y) * image.height) * camera.scale
}
