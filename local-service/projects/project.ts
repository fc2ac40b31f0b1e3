/*
 * Describes a project's data as it is both stored and sent: directions hold image plans, variants
 * hold image addresses, and the manifest is a hashed snapshot of prompts, sizes and reference
 * assets. Parts refer to each other by id or by plan index, so these have to stay stable while
 * something points to them.
 */
import type { ImageResolutionTier } from '../../contract/image-sizes'

/** A project, field for field as the service sends it. */
export interface Project extends ImageSpec {
  id: string
  name: string
  brief_summary: string
  status: ProjectStatus
  project_kind: 'designer' | 'layer_edit'
  designer_id: string
  directions: Direction[]
  /**
   * Null until selectDirection stores the id of one of the directions.
   */
  selected_direction_id: string | null
  variants: Variant[]
  messages: Message[]
  generation_manifest: Manifest | null
  /**
   * A number is whole and at least 1; editProject refuses to change the count once there are
   * directions.
   */
  target_image_count: number | 'auto'
  resolved_target_image_count: number | null
  target_image_count_limit: number | null
  workflow_retired: boolean
  max_revision_rounds: number | null
  revision_count: number
  layer_document_id: string | null
  is_archived: boolean
  created_at: string
  /**
   * Set again after each successful edit through mutationRoute, and used to sort the project list.
   */
  updated_at: string
}

export type ProjectStatus =
  | 'draft'
  | 'not_started'
  | 'waiting_clarification'
  | 'waiting_direction'
  | 'ready_to_generate'
  | 'generating'
  | 'delivered'
  | 'failed'

/**
 * Project extends this type, which lets applyImageSpec copy a spec straight onto a project.
 */
export interface ImageSpec {
  image_resolution_tier: ImageResolutionTier
  image_aspect_ratio: string
  /** Null for "auto": the plan decides. */
  image_width: number | null
  /**
   * In a spec read from a request, both edges are null or both are set.
   */
  image_height: number | null
}

export interface Message {
  id: string
  sender_type: 'user' | 'designer'
  message_type: string
  content_text: string
  created_at: string
  asset_ids: string[]
  payload_json: Record<string, unknown> | null
}

export interface Direction {
  id: string
  name: string
  description: string
  scene: string
  reason: string
  keywords: string[]
  image_plans: ImagePlan[]
  created_at: string
}

export interface ImagePlan {
  /**
   * Identifies the plan within its direction; prompt edits look plans up by it.
   */
  index: number
  title: string
  purpose?: string
  /**
   * One plan with 'unified_proposal_v3' is enough for the project to get a manifest.
   */
  contract_version?: string
  image_prompt?: string
  prompt?: string
  generation_mode: string
  size: string
  metadata?: Record<string, string>
}

export interface Manifest {
  /**
   * Covers the pages and the project's image spec, and is what an edit's expected_manifest_sha256
   * is compared with.
   */
  sha256: string
  /**
   * Starts at 1 and goes up by one when the hash changes.
   */
  version: number
  pages: ManifestPage[]
}

export interface ManifestPage {
  index: number
  prompt: string
  image_plan_size: string
  image_spec: { size: string }
  reference_assets: ReferenceAsset[]
}

export interface ReferenceAsset {
  asset_id: string
  content_path: string
  file_name: string
  mime_type: string
  sha256: string
}

export interface Variant {
  id: string
  image_url: string
  thumbnail_url: string
  version_index: number
  settlement_status: 'settled' | 'unsettled'
  source_variant_id: string | null
  direction_id: string | null
  direction_image_index: number
  created_at: string
  generation_params_json: Record<string, unknown>
}
