/*
 * Draws each arrow as an SVG group whose coordinates are image pixels. A wide path with the same
 * geometry as the visible line takes the pointer presses, and the line and head are drawn over it.
 */
import type { PointerEvent } from 'react'
import { arrowPaths, MARK_COLOR, markLineWidth } from './arrow-shape'
import type { ImageAnnotation } from './image-annotation'
import type { Size } from './spaces'

/**
 * Divided by the scale when used: at scale 0.5 the stroke is 28 image pixels wide, which shows as
 * 14 on screen.
 */
const HIT_AREA_SCREEN_PIXELS = 14

/** The arrows, drawn in image pixels. */
export function AnnotationMarks({
  image,
  annotations,
  scale,
  selectedId,
  onPress,
}: {
  image: Size
  annotations: readonly ImageAnnotation[]
  scale: number
  selectedId: string | undefined
  /** When this is `undefined`, the arrows ignore the pointer. */
  onPress: ((id: string, event: PointerEvent) => void) | undefined
}) {
  // For a 2000×1500 image at scale 0.5 this is max(2, 7.5, 4) = 7.5, and the head's sides are four
  // times that, 30.
  const lineWidth = markLineWidth(image, scale)
  return (
    <svg
      className="annotation-marks"
      width={image.width}
      height={image.height}
      stroke={MARK_COLOR}
      strokeWidth={lineWidth}
      aria-hidden
    >
      {annotations.map((annotation) => {
        const { id } = annotation
        const { line, head } = arrowPaths(annotation, image, lineWidth)
        return (
          <g key={id}>
            <path
              d={line}
              className="annotation-hit-area"
              data-selected={id === selectedId}
              strokeWidth={HIT_AREA_SCREEN_PIXELS / scale}
              pointerEvents={onPress && 'stroke'}
              onPointerDown={onPress && ((event) => onPress(id, event))}
            />
            <path d={line} />
            <path d={head} fill={MARK_COLOR} stroke="none" />
          </g>
        )
      })}
    </svg>
  )
}
