import type { ConversationMessage, ConversationMessageType } from '../records/conversation-message'

/** A message that only this page knows. */
export function createLocalMessage(
  id: string,
  senderType: 'user' | 'designer',
  messageType: ConversationMessageType,
  content: string,
): ConversationMessage {
  return {
    id,
    sender_type: senderType,
    message_type: messageType,
    content_text: content,
    created_at: new Date().toISOString(),
  }
}
