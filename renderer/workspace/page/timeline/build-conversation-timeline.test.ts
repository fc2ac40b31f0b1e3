/*
 * Checks the order of the rows that buildConversationTimeline returns, by comparing entry keys.
 * The helpers build records a few minutes apart within one hour, and each test overrides just the
 * sources it needs in EMPTY. The cases cover directions without a usable time, a pending message
 * and client clocks that are wrong.
 */
import { expect, test } from 'vitest'
import type { ConversationMessage } from '../../../api/records/conversation-message'
import type { ImageGroup } from '../../delivery/image-group'
import { buildConversationTimeline } from './build-conversation-timeline'

/**
 * Takes a single digit, 0 to 9. The result names no time zone, as the tests treat it as UTC.
 */
const at = (minute: number) => `2026-03-01T08:0${minute}:00`

/**
 * The cast leaves out the other fields; id and created_at are what the timeline reads from a
 * message.
 */
function messageAt(minute: number, id = 'message') {
  return { id, created_at: at(minute) } as ConversationMessage
}

function imagesAt(minute: number | undefined): ImageGroup[] {
  // The Z makes Date.parse read UTC instead of the machine's local time. Zero stands for an image
  // without a time.
  const createdAt = minute === undefined ? 0 : Date.parse(`${at(minute)}Z`)
  return [{ kind: 'delivery', id: 'images', createdAt, images: [], local: false }]
}

const EMPTY = {
  messages: [],
  runtimeMessages: [],
  direction: undefined,
  imageGroups: [],
  clockOffset: 0,
}

// In the first case the direction lands 1 ms before the image at 08:03, after the message at
// 08:01. In the third no image has a time, so the direction follows the latest message by 1 ms and
// the images follow the direction by another.
test.each([
  ['before the first image', 3, '', 'message direction images'],
  ['at their creation time', 3, at(0), 'direction message images'],
  ['before images without a time', undefined, '', 'message direction images'],
])('places the directions %s', (_where, minute, created_at, order) => {
  const direction = { id: '1', name: '方案', created_at }
  const entries = buildConversationTimeline({
    ...EMPTY,
    messages: [messageAt(1)],
    direction,
    imageGroups: imagesAt(minute),
  })
  // Strips the id from 'direction-1' so that the expected order reads as plain words.
  expect(entries.map(({ key }) => key.replace('-1', '')).join(' ')).toBe(order)
})

// With minute 0 the pending message is dated 08:00, before the designer's at 08:01, yet it must
// still come second, because a conversation entry precedes it whatever its time.
test.each([
  ['after the last message', 2],
  ['with a slow client clock', 0],
])(
  "a pending request sent %s goes between the designer's message and the images",
  (_when, minute) => {
    const sent = { message: messageAt(minute, 'sent'), assets: [] }
    const entries = buildConversationTimeline({
      ...EMPTY,
      messages: [messageAt(1)],
      imageGroups: imagesAt(3),
      pending: sent,
    })
    expect(entries.map(({ key }) => key)).toEqual(['message', 'sent', 'images'])
  },
)

test.each([-4, 5])(
  'an error keeps its place with a client clock that is %i minutes off',
  (skew) => {
    const error = messageAt(2, 'error')
    // For a skew of -4 the error from 08:02 carries 07:58, which would sort before the direction
    // at 08:01; for 5 it carries 08:07, after the images at 08:03. The opposite clockOffset brings
    // both back to 08:02.
    const localTime = new Date(Date.parse(`${error.created_at}Z`) + skew * 60_000).toISOString()
    const entries = buildConversationTimeline({
      ...EMPTY,
      direction: { id: '1', name: '方案', created_at: at(1) },
      runtimeMessages: [{ message: { ...error, created_at: localTime }, assets: [] }],
      imageGroups: imagesAt(3),
      clockOffset: -skew * 60_000,
    })
    expect(entries.map(({ key }) => key)).toEqual(['direction-1', 'error', 'images'])
  },
)
