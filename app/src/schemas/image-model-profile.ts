import * as v from 'valibot'
import { optionalField, stringField } from './tolerant-fields'

export const ProfileRecordSchema = v.looseObject({
  id: v.string(),
  name: stringField,
  provider: stringField,
  baseUrl: stringField,
  modelId: stringField,
  maxConcurrentRequests: optionalField(v.pipe(v.number(), v.minValue(1))),
  /** Missing in old records, where only the default profile is enabled. */
  enabled: optionalField(v.boolean()),
  supportsSequentialImageGeneration: optionalField(v.boolean()),
  parseAutoSizeFromImagePlan: optionalField(v.boolean()),
  sendAutoAspectResolutionAsSize: optionalField(v.boolean()),
  encryptedApiKey: stringField,
  apiKeyEncoding: v.fallback(v.picklist(['safeStorage', 'base64', '']), ''),
  createdAt: stringField,
  updatedAt: stringField,
})

/** A stored profile; the key is kept encrypted. */
export type ImageModelProfileRecord = v.InferOutput<typeof ProfileRecordSchema>
