/*
 * Merges messages, the direction and the image groups into one list of rows sorted by time. The
 * order of the steps matters: messages go in first because their latest time is the fallback for a
 * direction without a date, and the direction goes in before the images because it can move that
 * fallback on. The message still being sent is inserted by position after the sort. The caller's
 * arrays stay unchanged.
 */
import type { ConversationMessage } from '../../api/records/conversation-message'
import type { DesignDirection } from '../../api/records/design-direction'
import { parseServerTime } from '../../api/records/parse-server-time'
import type { RuntimeMessage } from '../conversation/create-local-message'
import type { ImageGroup } from '../delivery/image-group'

/** One row of the conversation; the time is in milliseconds. */
export type TimelineEntry = { readonly key: string; readonly time: number } & (
  | { readonly kind: 'conversation'; readonly message: ConversationMessage }
  | { readonly kind: 'runtime-message'; readonly entry: RuntimeMessage }
  | { readonly kind: 'direction' }
  | { readonly kind: 'image'; readonly group: ImageGroup }
)

/** Messages, directions and images in the order in which they came; `sent` waits for its answer. */
export function buildConversationTimeline(
  messages: readonly ConversationMessage[],
  runtimeMessages: readonly RuntimeMessage[],
  direction: DesignDirection | undefined,
  imageGroups: readonly ImageGroup[],
  sent?: RuntimeMessage,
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
  // Stays 0 when there are no messages, so an undated direction with no dated image gets the time
  // 1.
  const latestMessage = entries.reduce((latest, entry) => Math.max(latest, entry.time), 0)
  let latest = latestMessage
  if (direction) {
    // Groups with the time 0 are dropped here, since they would otherwise win the minimum below.
    const firstImage = imageGroups.map((group) => group.createdAt).filter(Boolean)
    // Without a date of its own, the direction goes 1 ms before the earliest dated image: images
    // at 5000 and 7000 give 4999. Without such images it goes 1 ms after the last message.
    const time =
      parseServerTime(direction.created_at) ||
      (firstImage.length > 0 ? Math.min(...firstImage) - 1 : latestMessage + 1)
    entries.push({ kind: 'direction', key: `direction-${direction.id}`, time })
    latest = Math.max(latest, time)
  }
  for (const group of imageGroups) {
    // An undated group follows the messages and the direction: if the later of them is at 9500, it
    // gets 9501. Several undated groups share that time, and the stable sort keeps their given
    // order.
    entries.push({ kind: 'image', key: group.id, time: group.createdAt || latest + 1, group })
  }
  entries.sort((one, other) => one.time - other.time)
  return sent ? withSent(entries, localEntry(sent)) : entries
}

function localEntry(entry: RuntimeMessage) {
  const { id, created_at } = entry.message
  return { kind: 'runtime-message' as const, key: id, time: parseServerTime(created_at), entry }
}

/** At the end, whatever the service's clock says; but above the errors and images that it brought. */
function withSent(entries: readonly TimelineEntry[], sent: TimelineEntry): TimelineEntry[] {
  // Searches from the end. With `sent` at 100, a conversation message at 300 and an image at 400,
  // the message is found and `sent` lands between the two. If nothing is found, the index is -1
  // and `sent` comes first.
  const before = entries.findLastIndex(
    ({ kind, time }) => time < sent.time || kind === 'conversation' || kind === 'direction',
  )
  return entries.toSpliced(before + 1, 0, sent)
}
