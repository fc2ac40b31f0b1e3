import type { ConversationMessage } from '../../api/records/conversation-message'

const HIDDEN_TYPES: readonly string[] = [
  'direction_proposal',
  'self_review',
  'billing_estimate',
  'workflow_status',
  'user_direction_choice',
]

/** Records of the workflow that the page shows in another form, or not at all. */
export function isHiddenMessage(message: ConversationMessage): boolean {
  return (
    HIDDEN_TYPES.includes(message.message_type) ||
    (message.message_type === 'assistant_text' && message.content_text.startsWith('已解析 Brief：'))
  )
}
