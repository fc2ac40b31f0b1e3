import * as v from 'valibot'
import {
  listOf,
  maybe,
  maybeNumber,
  maybeString,
  openObject,
} from '../../../contract/tolerant-schema'

/** A reference image. Unknown fields are kept, because local image requests pass them on. */
const ManifestReferenceAssetSchema = v.looseObject({
  asset_id: v.fallback(v.string(), ''),
  content_path: v.fallback(v.string(), ''),
  file_name: maybeString,
  mime_type: maybeString,
})
export type ManifestReferenceAsset = v.InferOutput<typeof ManifestReferenceAssetSchema>

const ManifestPageSchema = openObject({
  /** The number of the page's image plan. */
  index: v.number(),
  prompt: v.fallback(v.string(), ''),
  image_plan_size: maybeString,
  image_spec: maybe(openObject({ size: maybeString })),
  reference_assets: listOf(ManifestReferenceAssetSchema),
})
export type ManifestPage = v.InferOutput<typeof ManifestPageSchema>

/** The frozen list of pages to generate. Later writes send its `sha256` to detect conflicts. */
export const GenerationManifestSchema = openObject({
  sha256: v.string(),
  /** A higher version is newer. */
  version: maybeNumber,
  pages: listOf(ManifestPageSchema),
})
export type GenerationManifest = v.InferOutput<typeof GenerationManifestSchema>
