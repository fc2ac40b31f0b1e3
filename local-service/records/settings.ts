import type { RoutingForm } from '../designers/routing'

/** In-memory settings that tests can change. A restart resets them. */
export interface Settings {
  /** The routing result for new briefs, or null to keep the chosen designer. */
  routing: RoutingForm | null
  /** One round of questions for each entry. */
  questions: QuestionForm[]
  capabilities: Capabilities
  update: UpdateDecision
  /** The next runtime response carries the previous manifest. */
  servePreviousManifestOnce: boolean
}

/** "numbered": in the text, with lettered options; "structured": in the payload. */
export type QuestionForm = 'numbered' | 'structured'

export interface Capabilities {
  max_image_count: number
  supports_4k_resolution: boolean
  layer_editor_enabled: boolean
  max_revision_rounds: number
  max_concurrent_image_requests: number
  concurrency_cache_ttl_seconds: number
  concurrency_policy_version: number
}

export interface UpdateDecision {
  status: 'up_to_date' | 'available' | 'required'
  feed_url?: string
  target_version?: string
  release_notes?: string
  file_size?: number
}

export function defaultSettings(): Settings {
  return {
    routing: null,
    questions: ['numbered', 'structured'],
    capabilities: {
      max_image_count: 8,
      supports_4k_resolution: false,
      layer_editor_enabled: true,
      max_revision_rounds: 2,
      max_concurrent_image_requests: 4,
      concurrency_cache_ttl_seconds: 600,
      concurrency_policy_version: 1,
    },
    update: { status: 'up_to_date' },
    servePreviousManifestOnce: false,
  }
}
