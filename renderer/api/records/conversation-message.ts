/*
 * Describes a message of a project's conversation and the payload it may carry. Replies are parsed
 * through `ConversationMessageSchema`, which `ProjectSchema` uses for its messages, and the
 * exported types are inferred from the schemas, so a field is changed in one place only.
 */
import * as v from 'valibot'
import {
  listOf,
  maybe,
  maybeBoolean,
  maybeNumber,
  maybeString,
  openEnum,
  openObject,
} from '../../../contract/tolerant-schema'

const MessageTypeSchema = openEnum<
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
  // Only the client creates the following types.
  | 'prompt_regeneration_request'
  | 'revision_request'
>()
export type ConversationMessageType = v.InferOutput<typeof MessageTypeSchema>

/**
 * Holds the extra fields of different message types side by side, so code must check that a field
 * is present before using it.
 */
const MessagePayloadSchema = openObject({
  questions: maybe(listOf(v.string())),
  structured_prompts: maybe(
    listOf(openObject({ question: v.string(), options: maybe(listOf(v.string())) })),
  ),
  /** Set on the questions of a workflow run. */
  workflow_run_id: maybeString,
  prompt_readiness: maybe(
    openObject({ direct_generation: maybeBoolean, manual_direct_generation: maybeBoolean }),
  ),
  local_image_count: maybeNumber,
})
export type MessagePayload = v.InferOutput<typeof MessagePayloadSchema>

/**
 * Only `id` has no fallback, so a message without a string id fails to parse. A bad sender, type,
 * text or time becomes an empty string instead, and `parseServerTime` reads an empty time as 0.
 */
export const ConversationMessageSchema = openObject({
  id: v.string(),
  /** "user"; any other value is shown as the designer. */
  sender_type: v.fallback(v.string(), ''),
  message_type: v.fallback(MessageTypeSchema, ''),
  content_text: v.fallback(v.string(), ''),
  created_at: v.fallback(v.string(), ''),
  asset_ids: maybe(listOf(v.string())),
  payload_json: maybe(MessagePayloadSchema),
})
export type ConversationMessage = v.InferOutput<typeof ConversationMessageSchema>
