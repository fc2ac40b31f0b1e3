/*
 * Builds the payload for a submit from copies of the draft's annotations, adds a rendered snapshot
 * if an arrow has a note, and freezes the result.
 */
import {
  type AnnotationDraft,
  type AnnotationSnapshot,
  type AnnotationSubmission,
  hasNote,
  type ImageAnnotation,
} from './image-annotation'

/** A frozen copy of the draft, unaffected by edits made while the request is pending. */
export function createAnnotationSubmission(
  sourceId: string,
  draft: AnnotationDraft,
  renderSnapshot: (annotations: readonly ImageAnnotation[]) => AnnotationSnapshot,
): AnnotationSubmission {
  // Without these copies, `deepFreeze` would freeze the page's own draft objects.
  const annotations = draft.annotations.map((annotation) => ({ ...annotation }))
  return deepFreeze({
    sourceId,
    draft: { feedback: draft.feedback.trim(), annotations },
    ...(annotations.some(hasNote) && { annotationSnapshot: renderSnapshot(annotations) }),
  })
}

/**
 * Children are frozen before their parent; a cyclic value would recurse without end.
 */
function deepFreeze<Value extends object>(value: Value): Value {
  for (const child of Object.values(value)) {
    if (typeof child === 'object' && child !== null) deepFreeze(child)
  }
  return Object.freeze(value)
}
