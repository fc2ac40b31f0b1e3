/*
 * Builds a conversation message with a fresh id and the given time; without extras it has an empty
 * asset list and a null payload. Adding it to a project is left to the caller.
 */
import { newId } from '../records/new-id'
import { serviceTime } from '../records/service-time'
import type { Message } from './project'

export function newMessage(
  now: Date,
  sender: Message['sender_type'],
  type: string,
  text: string,
  extras: { assetIds?: string[]; payload?: Record<string, unknown> } = {},
): Message {
  return {
    id: newId('message'),
    sender_type: sender,
    message_type: type,
    content_text: text,
    created_at: serviceTime(now),
    asset_ids: extras.assetIds ?? [],
    payload_json: extras.payload ?? null,
  }
}
