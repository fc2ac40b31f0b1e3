/** The frozen pages to generate; its sha256 guards every later write. */
export interface GenerationManifest {
  sha256: string
  /** A higher version is newer. */
  version?: number | null
  pages: ManifestPage[]
}

export interface ManifestPage {
  /** The plan's number. */
  index: number
  prompt: string
  image_plan_size?: string | null
  image_spec?: { size?: string | null } | null
  reference_assets: ManifestReferenceAsset[]
}

export interface ManifestReferenceAsset {
  asset_id: string
  content_path: string
  file_name?: string | null
  mime_type?: string | null
  /** Further fields go unchanged into local requests. */
  [field: string]: unknown
}
