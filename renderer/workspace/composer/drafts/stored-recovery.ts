/*
 * Keeps one snapshot of the composer in local storage and reads it back through a schema that
 * repairs what it can. Saving replaces the previous snapshot, and reading leaves it in place until
 * `clearRecoveryState` is called.
 */
import * as v from 'valibot'
import { listOf, maybeString } from '../../../../contract/tolerant-schema'
import type { UpdateRecoveryState } from '../../../../contract/updates'
import type { ImageCount } from '../../../api/records/image-spec'
import { StoredImageSpecSchema } from '../../../api/records/image-spec'
import { ProjectAssetSchema } from '../../../api/records/project-asset'
import { clampImageCount } from '../../image-spec/clamp-image-values'
import { DEFAULT_IMAGE_SPEC, normalizeImageSpec } from '../../image-spec/normalize-image-spec'
import { readStoredJson } from './stored-json'

const KEY = 'orvanta.desktop.update.recovery-draft'
const RETENTION_MS = 7 * 24 * 60 * 60 * 1000

/** The composer's content when the application restarted for an update. */
const ComposerRecoverySchema = v.object({
  path: v.string(),
  createdAt: v.string(),
  brief: v.fallback(v.string(), ''),
  designerId: maybeString,
  assets: listOf(ProjectAssetSchema),
  imageSpec: v.fallback(
    v.pipe(
      StoredImageSpecSchema,
      v.transform((spec) => normalizeImageSpec(spec)),
    ),
    DEFAULT_IMAGE_SPEC,
  ),
  targetImageCount: v.fallback(
    v.pipe(
      v.unknown(),
      v.transform((count): ImageCount => (count === 'auto' ? count : clampImageCount(count))),
    ),
    1,
  ),
})
/**
 * A damaged brief, image spec or image count falls back to a default, but `path` and `createdAt`
 * have no fallback: without them the whole snapshot is dropped.
 */
type ComposerRecovery = v.InferOutput<typeof ComposerRecoverySchema>

export function saveRecoveryState(state: UpdateRecoveryState): void {
  localStorage.setItem(KEY, JSON.stringify(state))
}

export function clearRecoveryState(): void {
  localStorage.removeItem(KEY)
}

/** Returns the saved state if it is for exactly this path and query and at most seven days old. */
export function readStoredRecoveryState(path: string): ComposerRecovery | undefined {
  // A missing snapshot has no path to match, so its date is never parsed. An unreadable date gives
  // `NaN`, which fails the comparison and rejects the snapshot. One saved on the 1st at 10:00 is
  // accepted up to and including the 8th at 10:00 UTC.
  const stored = readStoredJson(() => localStorage.getItem(KEY), ComposerRecoverySchema)
  const isCurrent =
    stored?.path === path && Date.now() - Date.parse(stored.createdAt) <= RETENTION_MS
  return isCurrent ? stored : undefined
}
