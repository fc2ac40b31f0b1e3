import type {
  LocalGeneration,
  LocalImageItemStatus,
  LocalImageKind,
  LocalImageRequest,
} from '../../../../contract/local-images'
import { isJsonObject, type JsonObject, readJsonFile } from '../../files/json-file-store'

/** The owner of jobs: a user at one API base URL. */
export interface LocalImageActor {
  /** The full API base URL, including its path. */
  apiOrigin: string
  userId: string | number
}

/** One unit of work for a model service. */
export interface LocalImageJobItem {
  /** Also stored with every image saved for the item. */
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
  const content: JsonObject = (filePath && readJsonFile(filePath)) || {}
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
