/*
 * Keeps a single composer draft in `localStorage`, so that it survives a restart. Saving
 * overwrites the previous draft, and reading leaves it in place until `clearRecoveryState` is
 * called. Since stored JSON can have any shape, reading checks or normalizes the fields one by
 * one.
 */
import type { UpdateRecoveryState } from '../../../contract/updates'
import type { ImageCount, ImageSpec, StoredImageSpec } from '../../api/records/image-spec'
import type { ProjectAsset } from '../../api/records/project-asset'
import { clampImageCount } from '../image-spec/clamp-whole-number'
import { normalizeImageSpec } from '../image-spec/normalize-image-spec'
import { readAssetList } from './read-asset-list'

const KEY = 'orvanta.desktop.update.recovery-draft'
const KEPT_MS = 7 * 24 * 60 * 60 * 1000

/** What the composer held when the application restarted for an update. */
interface ComposerRecovery extends UpdateRecoveryState {
  brief: string
  designerId?: string
  assets: ProjectAsset[]
  imageSpec: ImageSpec
  targetImageCount: ImageCount
}

/**
 * A failed write, for example when the storage is full, throws to the caller.
 */
export function saveRecoveryState(state: UpdateRecoveryState): void {
  localStorage.setItem(KEY, JSON.stringify(state))
}

export function clearRecoveryState(): void {
  localStorage.removeItem(KEY)
}

/** The copy made for exactly this path and query in the last seven days. */
export function readStoredRecoveryState(path: string): ComposerRecovery | undefined {
  const stored = readStored()
  const createdAt = Date.parse(String(stored?.createdAt))
  // A missing or malformed date parses to NaN, for which `<=` is false, so the negated test
  // rejects it; a plain `>` would let it through. A six-day-old draft passes, an eight-day-old one
  // doesn't.
  if (stored?.path !== path || !(Date.now() - createdAt <= KEPT_MS)) return undefined
  const { brief, designerId, imageSpec, targetImageCount } = stored
  return {
    path,
    brief: typeof brief === 'string' ? brief : '',
    designerId: typeof designerId === 'string' ? designerId : undefined,
    assets: readAssetList(stored.assets),
    imageSpec: normalizeImageSpec(imageSpec as StoredImageSpec | null),
    targetImageCount: targetImageCount === 'auto' ? 'auto' : clampImageCount(targetImageCount),
    createdAt: new Date(createdAt).toISOString(),
  }
}

function readStored(): Partial<UpdateRecoveryState> | null {
  try {
    // An absent entry becomes null, the same result as unreadable JSON.
    return JSON.parse(localStorage.getItem(KEY) ?? 'null')
  } catch {
    return null
  }
}
