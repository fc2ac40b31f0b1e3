/*
 * Places an arrow's note at its start point on screen. The wrapped lines are drawn as plain text,
 * while the text area holds the raw text and reports edits through `onTextChange`. No state is
 * kept here: an edit shows once the parent passes back the changed annotation.
 */
import type { CSSProperties } from 'react'
import { type AnnotationCamera, imageToScreenPoint } from './annotation-camera'
import { MARK_COLOR } from './arrow-shape'
import type { ImageAnnotation } from './image-annotation'
import {
  NOTE_GAP,
  NOTE_LINE_HEIGHT,
  NOTE_OUTLINE,
  NOTE_PADDING,
  NOTE_PLACEHOLDER,
  NOTE_SIDE_PADDING,
  noteBoxLayout,
  noteScreenScale,
} from './note-box-layout'
import { BACKGROUND_COLOR, NOTE_FONT_FAMILY } from './render-annotation-snapshot'
import type { Size } from './spaces'

/**
 * The note at an arrow's start: rendered as in the snapshot, with a text area on top for editing.
 */
export function AnnotationNote({
  annotation,
  label,
  image,
  camera,
  disabled,
  readOnly,
  autoFocus,
  onFocus,
  onTextChange,
}: {
  annotation: ImageAnnotation
  label: string
  image: Size
  camera: AnnotationCamera
  disabled: boolean
  readOnly: boolean
  autoFocus: boolean
  onFocus: () => void
  onTextChange: (text: string) => void
}) {
  // The layout depends on the text and the image but not on the camera, so zooming never changes
  // where lines break.
  const box = noteBoxLayout(annotation.text, image)
  const start = imageToScreenPoint(annotation, camera, image)
  // The gap is in image pixels and shrinks with the zoom, unlike the box: at scale 0.5 it is half
  // of `NOTE_GAP`.
  const top = start.y + NOTE_GAP * camera.scale
  // Half the unscaled width is subtracted so that the box is centered on the start; scaling keeps
  // it there as long as the transform origin is horizontally centered.
  const style: CSSProperties = {
    width: box.width,
    height: box.height,
    padding: `${NOTE_PADDING}px ${NOTE_SIDE_PADDING}px`,
    transform: `translate(${start.x - box.width / 2}px, ${top}px) scale(${noteScreenScale(box)})`,
    color: MARK_COLOR,
    WebkitTextStroke: `${NOTE_OUTLINE}em ${BACKGROUND_COLOR}`,
    font: `500 ${box.fontSize}px/${NOTE_LINE_HEIGHT} ${NOTE_FONT_FAMILY}`,
  }
  return (
    <div className="annotation-note" style={style}>
      <div className="annotation-note-lines" aria-hidden>
        {box.lines.join('\n')}
      </div>
      <textarea
        aria-label={label}
        placeholder={NOTE_PLACEHOLDER}
        value={annotation.text}
        disabled={disabled}
        readOnly={readOnly}
        // biome-ignore lint/a11y/noAutofocus: the user has just drawn the arrow and types its note next
        autoFocus={autoFocus}
        onFocus={onFocus}
        onChange={(event) => onTextChange(event.target.value)}
      />
    </div>
  )
}
