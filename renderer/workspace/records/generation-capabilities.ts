/** What the service lets the signed-in user ask for. */
export interface GenerationCapabilities {
  max_image_count?: number | null
  supports_4k_resolution?: boolean | null
  layer_editor_enabled?: boolean | null
  max_revision_rounds?: number | null
}
