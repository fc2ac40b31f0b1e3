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

interface TimelineSources {
  readonly messages: readonly ConversationMessage[]
  /** Created by this client, with the times of its own clock. */
  readonly runtimeMessages: readonly RuntimeMessage[]
  readonly direction: DesignDirection | undefined
  readonly imageGroups: readonly ImageGroup[]
  /** The user's pending message. */
  readonly pending?: RuntimeMessage
  /** The service's clock minus this machine's, in milliseconds. */
  readonly clockOffset: number
}

/** Messages, directions and images in chronological order. */
export function buildConversationTimeline(sources: TimelineSources): TimelineEntry[] {
  const { messages, runtimeMessages, direction, imageGroups, pending, clockOffset } = sources
  const entries: TimelineEntry[] = [
    ...messages.map((message) => ({
      kind: 'conversation' as const,
      key: message.id,
      time: parseServerTime(message.created_at),
      message,
    })),
    ...runtimeMessages.map((entry) => localEntry(entry, clockOffset)),
  ]
  const latestMessage = entries.reduce((latest, entry) => Math.max(latest, entry.time), 0)
  let latest = latestMessage
  let directionTime = 0
  if (direction) {
    const imageTimes = imageGroups.map((group) => group.createdAt).filter(Boolean)
    directionTime =
      parseServerTime(direction.created_at) ||
      (imageTimes.length > 0 ? Math.min(...imageTimes) - 1 : latestMessage + 1)
    entries.push({ kind: 'direction', key: `direction-${direction.id}`, time: directionTime })
    latest = Math.max(latest, directionTime)
  }
  for (const group of imageGroups) {
    // An image's time may come from a clock that has been corrected since.
    const time = group.createdAt && Math.max(group.createdAt, directionTime + 1)
    entries.push({ kind: 'image', key: group.id, time: time || latest + 1, group })
  }
  entries.sort((a, b) => a.time - b.time)
  return pending ? insertPending(entries, localEntry(pending, clockOffset)) : entries
}

function localEntry(entry: RuntimeMessage, clockOffset: number) {
  const { id, created_at } = entry.message
  const time = parseServerTime(created_at) + clockOffset
  return { kind: 'runtime-message' as const, key: id, time, entry }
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
