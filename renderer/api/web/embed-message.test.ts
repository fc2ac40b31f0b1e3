/*
 * Checks that `readEmbedMessage` returns a message only when both the origin and the token match,
 * and that it gives undefined, without throwing, when the data is null.
 */
import { expect, test } from 'vitest'
import { readEmbedMessage } from './embed-message'

const ORIGIN = 'https://web.example'
const MESSAGE = { type: 'orvanta.desktop.openAgent', token: 'secret' }

test.each([
  ['the website with the token', ORIGIN, MESSAGE, true],
  ['another origin with the token', 'https://elsewhere.example', MESSAGE, false],
  ['the website with another token', ORIGIN, { ...MESSAGE, token: 'guess' }, false],
  ['the website, with data that is not an object', ORIGIN, null, false],
])('a message from %s', (_, origin, data, isAccepted) => {
  expect(readEmbedMessage({ origin, data }, ORIGIN, 'secret') !== undefined).toBe(isAccepted)
})
