import type { LocalGeneration } from '../../../../contract/local-images'
import type { ImageCount } from '../../../api/records/image-spec'
import type { ImageVariant } from '../../../api/records/image-variant'
import type { ProjectAsset } from '../../../api/records/project-asset'
import type { AnnotationDraft, ImageAnnotation } from '../../annotations/image-annotation'
import { type HomeImageSpec, UNTOUCHED_IMAGE_SPEC } from '../../image-spec/home-image-spec'

/** What the user has typed, attached or drawn but not sent. */
export interface UnsentWork {
  readonly brief: BriefDraft
  /** The drafts by project id; a project without unsent work has none. */
  readonly projects: Readonly<Record<string, ProjectDraft>>
  /** The input of pending requests, by project id. A page that opens later restores it. */
  readonly pending: Readonly<Record<string, PendingInput>>
  readonly pendingBrief: BriefDraft | undefined
  /** The brief's idempotency key, reused until a submission succeeds. */
  readonly briefKey: string
  /** The brief that `briefKey` was created for. */
  readonly firstBrief: BriefDraft | undefined
}

export interface ComposerDraft {
  readonly composerText: string
  readonly composerAssets: readonly ProjectAsset[]
}

/** A new brief, typed on the home page or in the workspace. */
export interface BriefDraft extends ComposerDraft {
  readonly designerId: string
  readonly imageSpec: HomeImageSpec
  readonly imageCount: ImageCount
}

export interface ProjectDraft extends ComposerDraft {
  readonly revision: RevisionTarget | undefined
  /** The arrows drawn on the image being revised. */
  readonly annotations: readonly ImageAnnotation[]
  /** The remarks and arrows of images whose revision is not open, by image id. */
  readonly revisionDrafts: Readonly<Record<string, AnnotationDraft>>
  /** The edited prompts, by prompt key. */
  readonly promptDrafts: Readonly<Record<string, string>>
  readonly promptEditBase: PromptEditBase | undefined
  /** Delivered plans whose prompts are unlocked for regeneration. */
  readonly editablePromptKeys: Readonly<Record<string, true>>
}

/** What was sent from a composer, and returns to it if the request fails. */
export interface SentInput extends ComposerDraft {
  readonly revision?: RevisionTarget
  readonly annotations?: readonly ImageAnnotation[]
}

/**
 * The ids are those of the project's last message and job before the request. Newer ones show that
 * the service has received it.
 */
export interface PendingInput extends SentInput {
  readonly messageId?: string
  readonly jobId?: string
  /** When the request was sent, in epoch milliseconds. Absent once it has failed. */
  readonly sentAt?: number
  /**
   * When a revision was first sent to an own model, in epoch milliseconds. The local revision jobs
   * created since then are its own.
   */
  readonly localJobsSince?: number
  /** The request failed, and the input is back in the composer already. */
  readonly isRestored?: boolean
}

/** The image being revised. */
export type RevisionTarget =
  | { readonly kind: 'variant'; readonly image: ImageVariant }
  | { readonly kind: 'local'; readonly image: LocalGeneration }

/** The manifest at the first edit, which lets the service detect conflicting edits. */
interface PromptEditBase {
  readonly manifestSha: string | undefined
}

export const EMPTY_BRIEF: BriefDraft = {
  composerText: '',
  composerAssets: [],
  designerId: '',
  imageSpec: UNTOUCHED_IMAGE_SPEC,
  imageCount: 'auto',
}

export const EMPTY_PROJECT_DRAFT: ProjectDraft = {
  composerText: '',
  composerAssets: [],
  revision: undefined,
  annotations: [],
  revisionDrafts: {},
  promptDrafts: {},
  promptEditBase: undefined,
  editablePromptKeys: {},
}

/**
 * The composer's content with a failed request's input before whatever was typed and drawn since.
 * If another image is being revised by now, a failed revision waits until its own image is revised
 * again.
 */
export function withRestoredInput(
  draft: ComposerDraft & Partial<ProjectDraft>,
  { composerText, composerAssets, revision, annotations = [] }: SentInput,
): Partial<ProjectDraft> {
  const id = revision?.image.id ?? ''
  const { [id]: closed, ...revisionDrafts } = draft.revisionDrafts ?? {}
  const isNew = (arrow: ImageAnnotation) => annotations.every((sent) => sent.id !== arrow.id)
  const feedback = joinTexts(composerText, closed?.feedback ?? '')
  const arrows = [...annotations, ...(closed?.annotations ?? []).filter(isNew)]
  if (revision && draft.revision && draft.revision.image.id !== id) {
    return { revisionDrafts: { ...revisionDrafts, [id]: { feedback, annotations: arrows } } }
  }
  const isSent = (asset: ProjectAsset) => composerAssets.some((sent) => sent.id === asset.id)
  return {
    composerText: joinTexts(feedback, draft.composerText),
    composerAssets: [...composerAssets, ...draft.composerAssets.filter((asset) => !isSent(asset))],
    ...(revision && {
      revision,
      annotations: [...arrows, ...(draft.annotations ?? []).filter(isNew)],
      revisionDrafts,
    }),
  }
}

/**
 * Undoes `withRestoredInput`, which keeps the text typed since. Returns no changes if the user has
 * edited the restored input.
 */
export function withoutRestoredInput(
  draft: ProjectDraft,
  { composerText, composerAssets, revision, annotations = [] }: SentInput,
): Partial<ProjectDraft> {
  // Objects loaded from storage are equal, but not identical.
  const isSent = (arrows: readonly ImageAnnotation[]) =>
    JSON.stringify(arrows) === JSON.stringify(annotations)
  const { [revision?.image.id ?? '']: closed, ...revisionDrafts } = draft.revisionDrafts
  // The user has gone on to revise another image.
  if (closed?.feedback === composerText && isSent(closed.annotations)) return { revisionDrafts }

  const typed = draft.composerText.slice(composerText.length).replace(/^\n/, '')
  // A closed revision leaves its remark in the composer.
  const isClosed = revision !== undefined && draft.revision === undefined
  const isEdited =
    draft.composerText !== joinTexts(composerText, typed) ||
    !(isClosed || draft.revision?.image.id === revision?.image.id) ||
    !isSent(isClosed ? (closed?.annotations ?? []) : draft.annotations)
  if (isEdited) return {}
  return {
    revisionDrafts,
    composerText: typed,
    composerAssets: draft.composerAssets.filter(
      ({ id }) => !composerAssets.some((asset) => asset.id === id),
    ),
    revision: undefined,
    annotations: [],
  }
}

export function joinTexts(restored: string, typed: string): string {
  return [restored, typed].filter((text) => text.trim() !== '').join('\n')
}
