import type { ConversationMessage } from '../../../api/records/conversation-message'
import type { DesignDirection } from '../../../api/records/design-direction'
import { parseServerTime } from '../../../api/records/parse-server-time'
import type { RuntimeMessage } from '../../conversation/create-local-message'
import type { ImageGroup } from '../../delivery/image-group'

/** One row of the conversation; `time` is in milliseconds. */
export type TimelineEntry = { readonly key: string; readonly time: number } & (
  | { readonly kind: 'conversation'; readonly message: ConversationMessage }
  | { readonly kind: 'runtime-message'; readonly entry: RuntimeMessage }
  | { readonly kind: 'direction' }
  | { readonly kind: 'image'; readonly group: ImageGroup }
)

/**
 * Messages, directions and images in chronological order; `pending` is the user's pending message.
 */
export function buildConversationTimeline(
  messages: readonly ConversationMessage[],
  runtimeMessages: readonly RuntimeMessage[],
  direction: DesignDirection | undefined,
  imageGroups: readonly ImageGroup[],
  pending?: RuntimeMessage,
): TimelineEntry[] {
  const entries: TimelineEntry[] = [
    ...messages.map((message) => ({
      kind: 'conversation' as const,
      key: message.id,
      time: parseServerTime(message.created_at),
      message,
    })),
    ...runtimeMessages.map(localEntry),
  ]
  const latestMessage = entries.reduce((latest, entry) => Math.max(latest, entry.time), 0)
  let latest = latestMessage
  if (direction) {
    const imageTimes = imageGroups.map((group) => group.createdAt).filter(Boolean)
    const time =
      parseServerTime(direction.created_at) ||
      (imageTimes.length > 0 ? Math.min(...imageTimes) - 1 : latestMessage + 1)
    entries.push({ kind: 'direction', key: `direction-${direction.id}`, time })
    latest = Math.max(latest, time)
  }
  for (const group of imageGroups) {
    entries.push({ kind: 'image', key: group.id, time: group.createdAt || latest + 1, group })
  }
  entries.sort((a, b) => a.time - b.time)
  return pending ? insertPending(entries, localEntry(pending)) : entries
}

function localEntry(entry: RuntimeMessage) {
  const { id, created_at } = entry.message
  return { kind: 'runtime-message' as const, key: id, time: parseServerTime(created_at), entry }
}

/**
 * Inserts the pending message after all other messages regardless of clock skew, but before the
 * errors and images that it caused.
 */
function insertPending(entries: readonly TimelineEntry[], pending: TimelineEntry): TimelineEntry[] {
  const previousIndex = entries.findLastIndex(
    ({ kind, time }) => time < pending.time || kind === 'conversation' || kind === 'direction',
  )
  return entries.toSpliced(previousIndex + 1, 0, pending)
}
