import {
  type AnnotationDraft,
  type AnnotationSnapshot,
  type AnnotationSubmission,
  hasNote,
  type ImageAnnotation,
} from './image-annotation'

/** What the page sends; it never changes, whatever happens to the draft while it is under way. */
export function createAnnotationSubmission(
  sourceId: string,
  draft: AnnotationDraft,
  renderSnapshot: (annotations: readonly ImageAnnotation[]) => AnnotationSnapshot,
): AnnotationSubmission {
  const annotations = draft.annotations.map((annotation) => ({ ...annotation }))
  return deepFreeze({
    sourceId,
    draft: { feedback: draft.feedback.trim(), annotations },
    ...(annotations.some(hasNote) && { annotationSnapshot: renderSnapshot(annotations) }),
  })
}

function deepFreeze<Value extends object>(value: Value): Value {
  for (const part of Object.values(value)) {
    if (typeof part === 'object' && part !== null) deepFreeze(part)
  }
  return Object.freeze(value)
}
