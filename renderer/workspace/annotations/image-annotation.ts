/** An arrow from a note to the spot to change, in fractions of the image size. */
export interface ImageAnnotation {
  readonly id: string
  readonly tool: 'arrow'
  /** The start, where the note sits. */
  readonly x: number
  readonly y: number
  /** The tip; defaults to the start. */
  readonly endX?: number
  readonly endY?: number
  readonly text: string
}

export interface AnnotationDraft {
  /** The overall remark. */
  readonly feedback: string
  readonly annotations: readonly ImageAnnotation[]
}

/** The annotated view as a PNG; the field names are the service's. */
export interface AnnotationSnapshot {
  /** A PNG of at most 10 MiB. */
  readonly data_url: string
  readonly width: number
  readonly height: number
  /** The image's bounds within the snapshot, in whole pixels. */
  readonly image_rect: SnapshotRect
  /** The arrows that have a note, in fractions of the snapshot size. */
  readonly annotations: readonly ImageAnnotation[]
}

export interface SnapshotRect {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

export interface AnnotationSubmission {
  readonly sourceId: string
  readonly draft: AnnotationDraft
  /** Omitted when no arrow has a note. */
  readonly annotationSnapshot?: AnnotationSnapshot
}

export function hasNote(annotation: ImageAnnotation): boolean {
  return annotation.tool === 'arrow' && annotation.text.trim() !== ''
}
