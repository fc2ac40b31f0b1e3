import * as v from 'valibot'
import { maybeString, openObject } from '../../../contract/tolerant-schema'

export type AssetType =
  | 'product_image'
  | 'reference_image'
  | 'reference_file'
  | 'revision_source_image'
  | 'desktop_local_generation'
  | 'layer_overlay_image'

// Assets are passed to the host, whose asset type allows no null; `maybeString` would keep nulls.
const optionalString = v.fallback(v.optional(v.string()), undefined)

/** A file that belongs to a project or is attached to a brief. */
export const ProjectAssetSchema = openObject({
  id: v.string(),
  project_id: maybeString,
  asset_type: optionalString,
  status: optionalString,
  url: optionalString,
  thumbnail_url: optionalString,
  file_name: optionalString,
  mime_type: optionalString,
  sha256: optionalString,
  purpose: optionalString,
  content_path: optionalString,
})
export type ProjectAsset = v.InferOutput<typeof ProjectAssetSchema>

export const AssetResponseSchema = v.object({ asset: ProjectAssetSchema })
