import * as v from 'valibot'
import {
  ImageKindSchema,
  LocalGenerationSchema,
  LocalImageRequestSchema,
} from '../../schemas/local-images'
import { optionalField, stringField } from '../../schemas/tolerant-fields'

const ActorSchema = v.object({
  /** The full API base URL, including its path. */
  apiOrigin: v.string(),
  userId: v.union([v.string(), v.number()]),
})

const ItemSchema = v.looseObject({
  /** This id is also stored with every image saved for the item. */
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
  input: LocalImageRequestSchema,
  results: v.fallback(v.array(LocalGenerationSchema), () => []),
  error: optionalField(v.string()),
})

export const JobSchema = v.looseObject({
  id: v.string(),
  owner: v.string(),
  ...ActorSchema.entries,
  projectId: optionalField(v.string()),
  profileId: stringField,
  fingerprint: stringField,
  kind: v.fallback(ImageKindSchema, 'generation'),
  createdAt: stringField,
  updatedAt: optionalField(v.string()),
  /** How often the job has been written to the log of settled jobs. */
  timesLogged: v.fallback(v.number(), 0),
  items: v.array(ItemSchema),
})

const PolicySchema = v.object({
  limit: v.number(),
  verifiedAt: v.number(),
  expiresAt: v.number(),
  version: v.optional(v.unknown()),
})

export const QueueSettingsSchema = v.object({
  /** The policies are indexed by owner key. */
  policies: v.fallback(v.record(v.string(), PolicySchema), () => ({})),
  /** The last item sequence number assigned. */
  sequence: v.fallback(v.number(), 0),
  lastActor: v.fallback(v.nullable(ActorSchema), null),
})

/** The owner of jobs: a user at one API base URL. */
export type LocalImageActor = v.InferOutput<typeof ActorSchema>
/** One unit of work for a model. */
export type LocalImageJobItem = v.InferOutput<typeof ItemSchema>
export type LocalImageJobRecord = v.InferOutput<typeof JobSchema>
/** A user's concurrency limit. Its timestamps are in epoch milliseconds. */
export type UserConcurrencyPolicy = v.InferOutput<typeof PolicySchema>

export interface LocalImageSchedulerState extends v.InferOutput<typeof QueueSettingsSchema> {
  /** The jobs are kept in submission order. */
  jobs: LocalImageJobRecord[]
}

export function ownerKey({ apiOrigin, userId }: LocalImageActor): string {
  return `${apiOrigin}|${userId}`
}
