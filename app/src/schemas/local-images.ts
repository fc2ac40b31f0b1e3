/*
 * Validates image requests from pages and reads stored generation records, with a different
 * strictness for each. In a request, most fields may be missing or null, but a wrong type rejects
 * the whole request. In a stored record, a bad field takes its fallback, so only a non-object or a
 * non-string `id` makes it fail. The `satisfies` clauses make the compiler compare both schemas
 * with the contract types.
 */
import * as v from 'valibot'
import type { LocalGeneration, LocalImageRequest } from '../../../contract/local-images'
import { nullishField, optionalField, stringField } from './tolerant-fields'

/**
 * An unknown kind is rejected in a request but reads as "generation" in a stored record.
 */
export const ImageKindSchema = v.picklist(['generation', 'prompt_regeneration', 'revision'])
/**
 * Stored records also allow "", which is their fallback for an unknown mode.
 */
const RegenerationModeSchema = v.picklist(['single', 'direct_batch', 'direct_auto_batch'])

// Pages pass the service's asset records through, so these are read tolerantly.
const assetText = optionalField(v.string())
/**
 * Loose, so unlisted keys survive. A malformed `id` becomes "" and other malformed fields
 * undefined, but an entry that is null or a string still fails the request.
 */
const ProjectAssetSchema = v.looseObject({
  id: stringField,
  asset_type: assetText,
  url: assetText,
  thumbnail_url: assetText,
  file_name: assetText,
  mime_type: assetText,
  sha256: assetText,
  purpose: assetText,
  content_path: assetText,
})

/**
 * Null becomes undefined and a number is rejected, whereas `assetText` would turn the number into
 * undefined.
 */
const text = nullishField(v.string())

/**
 * Its entries are spread into the request schema, so a change here applies there too. Any string
 * passes as `size`.
 */
export const ImageSpecSchema = v.object({
  size: text,
  resolutionTier: text,
  autoAspectRatio: nullishField(v.boolean()),
})

/** Drops unknown fields, so that they are never stored in the queue. */
export const LocalImageRequestSchema: v.GenericSchema<unknown, LocalImageRequest> = v.object({
  ...ImageSpecSchema.entries,
  projectId: text,
  profileId: text,
  projectAssets: nullishField(v.array(ProjectAssetSchema)),
  imagePlanAssets: nullishField(v.array(v.array(ProjectAssetSchema))),
  workflowManifestSha256: text,
  prompts: nullishField(v.array(v.string())),
  imagePlanSizes: nullishField(v.array(stringField)),
  targetImageCount: nullishField(v.number()),
  kind: nullishField(ImageKindSchema),
  // The service has more modes, which count as "single".
  regenerationMode: optionalField(RegenerationModeSchema),
  regenerationBatchId: text,
  planIndex: nullishField(v.number()),
  sourceImageId: text,
  sourceImageUrl: text,
  sourceImageDataUrl: text,
  sourceImageFileName: text,
  sourceImageMimeType: text,
  prompt: text,
  displayPrompt: text,
  feedback: text,
  annotationSnapshot: nullishField(v.looseObject({ data_url: stringField })),
  sourceVariantId: text,
} satisfies Record<keyof LocalImageRequest, v.GenericSchema>)

/** The fallbacks cover records written by earlier versions. */
export const LocalGenerationSchema = v.object({
  taskExpectedResultCount: v.fallback(v.pipe(v.number(), v.minValue(1)), 1),
  id: v.string(),
  projectId: stringField,
  profileId: stringField,
  profileName: stringField,
  modelId: stringField,
  prompt: stringField,
  displayPrompt: stringField,
  kind: v.fallback(ImageKindSchema, 'generation'),
  sourceImageId: stringField,
  regenerationBatchId: stringField,
  regenerationMode: v.fallback(v.picklist([...RegenerationModeSchema.options, '']), ''),
  planIndex: v.fallback(v.number(), 0),
  imagePlanSize: stringField,
  resolvedImageSize: stringField,
  imageSizeSource: v.fallback(
    v.picklist([
      'image_plan_pixels',
      'image_plan_ratio',
      'resolution_tier_fallback',
      'project_explicit',
      'omitted',
    ]),
    'omitted',
  ),
  returnedImageSize: stringField,
  fileName: stringField,
  imageUrl: stringField,
  createdAt: stringField,
}) satisfies v.GenericSchema<unknown, LocalGeneration>
