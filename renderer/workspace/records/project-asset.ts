import type { ProjectAsset as HostProjectAsset } from '../../../contract/assets'

export type AssetType =
  | 'product_image'
  | 'reference_image'
  | 'reference_file'
  | 'revision_source_image'
  | 'desktop_local_generation'
  | 'layer_overlay_image'

/** A file of a project or of a brief, as the service lists it. */
export interface ProjectAsset extends HostProjectAsset {
  project_id?: string | null
  status?: string
}
