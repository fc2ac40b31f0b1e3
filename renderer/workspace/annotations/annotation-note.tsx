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
import { GROUND_COLOR, NOTE_FONT_FAMILY } from './render-annotation-snapshot'
import type { Size } from './spaces'

/** The text beside an arrow's start: as the picture will show it, and as a field while it is edited. */
export function AnnotationNote({
  annotation,
  label,
  image,
  camera,
  disabled,
  readOnly,
  takesFocus,
  onFocus,
  onTextChange,
}: {
  annotation: ImageAnnotation
  label: string
  image: Size
  camera: AnnotationCamera
  disabled: boolean
  readOnly: boolean
  takesFocus: boolean
  onFocus: () => void
  onTextChange: (text: string) => void
}) {
  const box = noteBoxLayout(annotation.text, image)
  const start = imageToScreenPoint(annotation, camera, image)
  const top = start.y + NOTE_GAP * camera.scale
  const style: CSSProperties = {
    width: box.width,
    height: box.height,
    padding: `${NOTE_PADDING}px ${NOTE_SIDE_PADDING}px`,
    transform: `translate(${start.x - box.width / 2}px, ${top}px) scale(${noteScreenScale(box)})`,
    color: MARK_COLOR,
    WebkitTextStroke: `${NOTE_OUTLINE}em ${GROUND_COLOR}`,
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
        // biome-ignore lint/a11y/noAutofocus: the user has just drawn this arrow and goes on to its words
        autoFocus={takesFocus}
        onFocus={onFocus}
        onChange={(event) => onTextChange(event.target.value)}
      />
    </div>
  )
}
