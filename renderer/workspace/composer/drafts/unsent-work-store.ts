/*
 * Loads a user's unsent work from local storage, checks it against schemas and holds it in a store
 * that writes the whole state back after each change. A brief still pending at load is merged into
 * the editable brief first. The schemas decide how much a damaged entry costs: some fields have
 * their own fallback, while others take the enclosing record with them.
 */
import * as v from 'valibot'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { LocalGeneration } from '../../../../contract/local-images'
import { listOf } from '../../../../contract/tolerant-schema'
import { type ImageAspectRatio, ImageCountSchema } from '../../../api/records/image-spec'
import { ImageVariantSchema } from '../../../api/records/image-variant'
import { ProjectAssetSchema } from '../../../api/records/project-asset'
import { ASPECT_RATIO_OPTIONS } from '../../image-spec/aspect-ratios'
import { readStoredJson } from './stored-json'
import {
  type BriefDraft,
  EMPTY_BRIEF,
  EMPTY_PROJECT_DRAFT,
  type ProjectDraft,
  type UnsentWork,
  withRestoredInput,
} from './unsent-work'

/**
 * The user id completes the key, so accounts sharing a machine keep separate entries.
 */
const KEY_PREFIX = 'orvanta.desktop.unsent-work.'

const ComposerEntries = {
  composerText: v.fallback(v.string(), ''),
  composerAssets: listOf(ProjectAssetSchema),
}

/**
 * Only the text has its own fallback here. An unknown aspect ratio, for example, fails the whole
 * brief, which then becomes `EMPTY_BRIEF`.
 */
const BriefSchema = v.object({
  ...ComposerEntries,
  designerId: v.string(),
  imageSpec: v.object({
    tier: v.picklist(['1K', '2K', '4K']),
    ratio: v.custom<ImageAspectRatio>((ratio) =>
      ASPECT_RATIO_OPTIONS.some(({ value }) => value === ratio),
    ),
    width: v.string(),
    height: v.string(),
    touched: v.boolean(),
  }),
  imageCount: ImageCountSchema,
})

const AnnotationSchema = v.object({
  id: v.string(),
  tool: v.literal('arrow'),
  x: v.number(),
  y: v.number(),
  endX: v.optional(v.number()),
  endY: v.optional(v.number()),
  text: v.string(),
})

/**
 * Checks just the three listed fields but passes the original object through, so the image's other
 * fields survive; a plain `v.object` would strip them.
 */
const LocalImageSchema = v.custom<LocalGeneration>((image) =>
  v.is(v.object({ id: v.string(), projectId: v.string(), imageUrl: v.string() }), image),
)

const RevisionSchema = v.optional(
  v.variant('kind', [
    v.object({ kind: v.literal('variant'), image: ImageVariantSchema }),
    v.object({ kind: v.literal('local'), image: LocalImageSchema }),
  ]),
)

/**
 * Projects are validated as one record: a single project that fails, say by an unknown revision
 * kind, makes `projects` fall back to an empty record.
 */
const ProjectSchema = v.pipe(
  v.object({
    ...ComposerEntries,
    revision: RevisionSchema,
    annotations: listOf(AnnotationSchema),
    revisionDrafts: v.record(
      v.string(),
      v.object({ feedback: v.string(), annotations: listOf(AnnotationSchema) }),
    ),
    promptDrafts: v.record(v.string(), v.string()),
    promptEditBase: v.optional(v.object({ manifestSha: v.optional(v.string()) })),
    editablePromptKeys: v.record(v.string(), v.literal(true)),
  }),
  // JSON has no `undefined`.
  v.transform(
    ({ promptEditBase: base, ...draft }): ProjectDraft => ({
      ...EMPTY_PROJECT_DRAFT,
      ...draft,
      promptEditBase: base && { manifestSha: base.manifestSha },
    }),
  ),
)

const PendingInputSchema = v.object({
  ...ComposerEntries,
  revision: RevisionSchema,
  annotations: v.optional(listOf(AnnotationSchema)),
  messageId: v.optional(v.string()),
  jobId: v.optional(v.string()),
  sentAt: v.optional(v.number()),
  localJobsSince: v.optional(v.number()),
  isRestored: v.optional(v.boolean()),
})

/**
 * Each part falls back separately, so damaged projects do not cost the user the brief or the
 * pending inputs.
 */
const StoredSchema = v.object({
  brief: v.fallback(BriefSchema, EMPTY_BRIEF),
  projects: v.fallback(v.record(v.string(), ProjectSchema), () => ({})),
  pending: v.fallback(v.record(v.string(), PendingInputSchema), () => ({})),
  pendingBrief: v.fallback(v.optional(BriefSchema), undefined),
  briefKey: v.fallback(v.string(), ''),
  firstBrief: v.fallback(v.optional(BriefSchema), undefined),
})

export interface UnsentWorkStore extends StoreApi<UnsentWork> {
  /** Forgets the stored work for good, when its user signs out. */
  discard(): void
}

/** Keeps one user's unsent work in local storage, so that it survives a reload and a restart. */
export function createUnsentWorkStore(userId: string): UnsentWorkStore {
  const key = KEY_PREFIX + userId
  // With nothing readable in storage, parsing an empty object yields the fallbacks as the starting
  // state.
  const stored =
    readStoredJson(() => localStorage.getItem(key), StoredSchema) ?? v.parse(StoredSchema, {})
  // `pendingBrief` is cleared because `restoredBrief` has merged it in; kept, it would be put in
  // front of the brief again at the next load.
  const store = createStore<UnsentWork>(() => ({
    ...stored,
    brief: restoredBrief(stored),
    pendingBrief: undefined,
    firstBrief: stored.firstBrief,
  }))
  // Runs on changes only, so the merged starting state is not written until the first edit. A
  // reload before that repeats the merge from the same stored data.
  const stopSaving = store.subscribe((work) => {
    try {
      localStorage.setItem(key, JSON.stringify(work))
    } catch (error) {
      // Storage is full or disabled; the work is still kept until the page reloads.
      console.warn('Unsent work could not be stored.', error)
    }
  })
  return {
    ...store,
    discard() {
      // Saving stops first, or a later state change would write the removed entry back. The work
      // in memory is untouched.
      stopSaving()
      localStorage.removeItem(key)
    },
  }
}

/** The unsent brief, with one whose response an earlier page did not get. */
function restoredBrief({ brief, pendingBrief }: Partial<UnsentWork> & { brief: BriefDraft }) {
  if (!pendingBrief) return brief
  // The designer and image options come from whichever brief is in use: the current one if it has
  // text, else the pending one. Text and assets are then joined, pending first: "red poster"
  // pending and "with a cat" typed give two lines in that order, with the current brief's options.
  const options = brief.composerText ? brief : pendingBrief
  return { ...options, ...withRestoredInput(brief, pendingBrief) }
}
