/** One image made by the service. */
export interface ImageVariant {
  id: string
  image_url: string
  thumbnail_url?: string | null
  version_index?: number | null
  /** "settled": delivered and paid; any other word waits for settlement. */
  settlement_status?: string | null
  /** The variant that this one revises. */
  source_variant_id?: string | null
  direction_id?: string | null
  direction_image_index?: number | null
  created_at: string
  generation_params_json?: {
    workflow?: string | null
    regeneration_batch_id?: string | null
    regeneration_mode?: string | null
    regeneration_plan_index?: number | null
    image_spec?: { resolution_tier?: string | null } | null
  } | null
}
