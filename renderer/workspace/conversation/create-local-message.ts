/*
 * Builds a message record on the client from the caller's id, sender, type and text, stamped with
 * the current time as an ISO string in UTC. A runtime message pairs such a record with its assets.
 */
import type {
  ConversationMessage,
  ConversationMessageType,
} from '../../api/records/conversation-message'
import type { ProjectAsset } from '../../api/records/project-asset'

/** A message that exists only in the client. */
export interface RuntimeMessage {
  readonly message: ConversationMessage
  readonly assets: readonly ProjectAsset[]
}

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
