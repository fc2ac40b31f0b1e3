import type { ConversationMessage, ConversationMessageType } from '../records/conversation-message'

// The page shows what they tell in rows and cards of its own.
const HIDDEN_TYPES: readonly ConversationMessageType[] = [
  'direction_proposal',
  'self_review',
  'billing_estimate',
  'workflow_status',
  'user_direction_choice',
]

export function isHiddenMessage(message: ConversationMessage): boolean {
  return (
    HIDDEN_TYPES.includes(message.message_type) ||
    (message.message_type === 'assistant_text' && message.content_text.startsWith('已解析 Brief：'))
  )
}
