/**
 * Defines the shape of a conversation's messages: the kinds they can have, their common fields and
 * an optional payload with structured data.
 */
export type ConversationMessageType =
  | 'designer_opening'
  | 'clarification_questions'
  | 'clarification_skipped'
  | 'designer_waiting'
  | 'designer_image_asset_required'
  | 'designer_error'
  | 'workflow_error'
  | 'desktop_local_generation_complete'
  | 'user_message'
  | 'user_clarification'
  | 'user_revision'
  | 'assistant_text'
  | 'direction_proposal'
  | 'self_review'
  | 'billing_estimate'
  | 'workflow_status'
  | 'user_direction_choice'
  // Made by the page only.
  | 'prompt_regeneration_request'
  | 'revision_request'

export interface ConversationMessage {
  id: string
  /** "user"; any other word speaks as the designer. */
  sender_type: string
  message_type: ConversationMessageType
  content_text: string
  created_at: string
  asset_ids?: string[] | null
  payload_json?: ConversationPayload | null
}

/**
 * Each field may be absent or null, and one payload serves all message types, so readers must
 * check a field before use.
 */
export interface ConversationPayload {
  questions?: string[] | null
  structured_prompts?: StructuredPrompt[] | null
  /** Set on the questions of a workflow run. */
  workflow_run_id?: string | null
  prompt_readiness?: {
    direct_generation?: boolean | null
    manual_direct_generation?: boolean | null
  } | null
  local_image_count?: number | null
}

/**
 * One question with its choices; `options` may be missing, so a question can come without any.
 */
interface StructuredPrompt {
  question: string
  options?: string[] | null
}
