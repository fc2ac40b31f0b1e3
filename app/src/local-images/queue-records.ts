import type {
  LocalGeneration,
  LocalImageItemStatus,
  LocalImageKind,
  LocalImageRequest,
} from '../../../contract/local-images'
import { isJsonObject, type JsonObject, readJsonObject } from '../files/json-file-store'

/** Who owns jobs: a user of the service at one API base address. */
export interface LocalImageActor {
  /** The whole API base address, its path included. */
  apiOrigin: string
  userId: string | number
}

/** One unit of work for a model service. */
export interface LocalImageJobItem {
  /** Also stamped on every image saved for the item. */
  id: string
  /** Counts over all jobs; the order of dispatch. */
  sequence: number
  planIndex: number
  status: LocalImageItemStatus
  input: LocalImageRequest
  results: LocalGeneration[]
  error?: string
}

export interface LocalImageJobRecord {
  id: string
  owner: string
  apiOrigin: string
  userId: string | number
  projectId?: string
  profileId: string
  fingerprint: string
  kind: LocalImageKind
  createdAt: string
  updatedAt?: string
  items: LocalImageJobItem[]
}

/** How many images the service lets a user make at once; times in milliseconds since the epoch. */
export interface UserConcurrencyPolicy {
  limit: number
  verifiedAt: number
  expiresAt: number
  version?: unknown
}

/** The whole content of the queue's file. */
export interface LocalImageSchedulerState {
  /** In submission order. */
  jobs: LocalImageJobRecord[]
  policies: Record<string, UserConcurrencyPolicy>
  /** The last item sequence number given out. */
  sequence: number
  lastActor?: LocalImageActor | null
}

export function ownerKey({ apiOrigin, userId }: LocalImageActor): string {
  return `${apiOrigin}|${userId}`
}

export function loadQueue(filePath: string | undefined): LocalImageSchedulerState {
  const content: JsonObject = (filePath && readJsonObject(filePath)) || {}
  return {
    jobs: Array.isArray(content.jobs) ? content.jobs.filter(isJobRecord) : [],
    policies: isJsonObject(content.policies)
      ? (content.policies as Record<string, UserConcurrencyPolicy>)
      : {},
    sequence: Number(content.sequence) || 0,
    lastActor: isJsonObject(content.lastActor)
      ? (content.lastActor as unknown as LocalImageActor)
      : null,
  }
}

function isJobRecord(value: unknown): value is LocalImageJobRecord {
  return isJsonObject(value) && Array.isArray(value.items) && value.items.every(isJsonObject)
}
