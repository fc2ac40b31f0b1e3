import * as v from 'valibot'
import { readRecordFile } from '../../files/json-file-store'
import {
  imageKindSchema,
  localGenerationSchema,
  localImageRequestSchema,
} from '../../schemas/local-images'
import { optionalField, stringField } from '../../schemas/tolerant-fields'

const actorSchema = v.object({
  /** The full API base URL, including its path. */
  apiOrigin: v.string(),
  userId: v.union([v.string(), v.number()]),
})

const itemSchema = v.looseObject({
  /** Also stored with every image saved for the item. */
  id: v.string(),
  /** The dispatch order across all jobs. */
  sequence: v.fallback(v.number(), 0),
  planIndex: v.fallback(v.number(), 1),
  // An unreadable status must never let a request be sent twice.
  status: v.fallback(
    v.picklist([
      'queued',
      'running',
      'succeeded',
      'failed',
      'canceled',
      'outcome_unknown',
      'paused',
    ]),
    'outcome_unknown',
  ),
  input: localImageRequestSchema,
  results: v.fallback(v.array(localGenerationSchema), () => []),
  error: optionalField(v.string()),
})

const jobSchema = v.looseObject({
  id: v.string(),
  owner: v.string(),
  ...actorSchema.entries,
  projectId: optionalField(v.string()),
  profileId: stringField,
  fingerprint: stringField,
  kind: v.fallback(imageKindSchema, 'generation'),
  createdAt: stringField,
  updatedAt: optionalField(v.string()),
  items: v.array(itemSchema),
})

const policySchema = v.object({
  limit: v.number(),
  verifiedAt: v.number(),
  expiresAt: v.number(),
  version: v.optional(v.unknown()),
})

const queueSettingsSchema = v.object({
  /** By owner key. */
  policies: v.fallback(v.record(v.string(), policySchema), () => ({})),
  /** The last item sequence number assigned. */
  sequence: v.fallback(v.number(), 0),
  lastActor: v.fallback(v.nullable(actorSchema), null),
})

/** The owner of jobs: a user at one API base URL. */
export type LocalImageActor = v.InferOutput<typeof actorSchema>
/** One unit of work for a model. */
export type LocalImageJobItem = v.InferOutput<typeof itemSchema>
export type LocalImageJobRecord = v.InferOutput<typeof jobSchema>
/** A user's concurrency limit, with its validity in epoch milliseconds. */
export type UserConcurrencyPolicy = v.InferOutput<typeof policySchema>

/** The content of the queue file. */
export interface LocalImageSchedulerState extends v.InferOutput<typeof queueSettingsSchema> {
  /** In submission order. */
  jobs: LocalImageJobRecord[]
}

export function ownerKey({ apiOrigin, userId }: LocalImageActor): string {
  return `${apiOrigin}|${userId}`
}

export function loadQueue(filePath: string | undefined): LocalImageSchedulerState {
  const file = filePath === undefined ? undefined : readRecordFile(filePath, 'jobs', jobSchema)
  return { jobs: file?.records ?? [], ...v.parse(queueSettingsSchema, file?.content ?? {}) }
}
