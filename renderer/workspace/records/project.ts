import type { ConversationMessage } from './conversation-message'
import type { DesignDirection } from './design-direction'
import type { Designer } from './designer'
import type { GenerationManifest } from './generation-manifest'
import type { ImageCount, StoredImageSpec } from './image-spec'
import type { ImageVariant } from './image-variant'

export type ProjectStatus =
  | 'draft'
  | 'not_started'
  | 'waiting_clarification'
  | 'waiting_direction'
  | 'ready_to_generate'
  | 'generating'
  | 'delivered'
  | 'failed'

/** "layer_edit": holds layer work only and opens in the layer editor. */
export type ProjectKind = 'designer' | 'layer_edit'

/** One commission, from the brief to its delivered images. */
export interface Project extends StoredImageSpec {
  id: string
  name?: string | null
  brief_summary?: string | null
  status: ProjectStatus
  project_kind?: ProjectKind | null
  designer_id: string
  designer?: Designer | null
  directions?: DesignDirection[] | null
  selected_direction_id?: string | null
  variants?: ImageVariant[] | null
  messages?: ConversationMessage[] | null
  generation_manifest?: GenerationManifest | null
  target_image_count: ImageCount
  /** What the service settled for "auto". */
  resolved_target_image_count?: number | null
  target_image_count_limit?: number | null
  /** Made by a design flow that no longer runs: read only, never polled. */
  workflow_retired?: boolean | null
  /** Absent: the limit of the user's capabilities holds. */
  max_revision_rounds?: number | null
  revision_count?: number | null
  layer_document_id?: string | null
  is_archived?: boolean | null
  created_at: string
  updated_at: string
}
