/*
 * Checks encodeMessage and decodeMessage by round trips and with a hand-built hostile frame.
 */
import { expect, test } from 'vitest'
import { decodeMessage, encodeMessage } from './bridge-message'

test('byte arrays at any depth are decoded into their own buffers', () => {
  // A buffer of exactly 70,000 bytes after decoding proves that the array was copied and is no
  // view into the larger frame.
  const font = new Uint8Array(70_000).fill(7)
  const message = { id: 1, result: { fonts: [{ name: '思源' }, { bytes: font }], first: font[0] } }
  const result = decodeMessage(encodeMessage(message) as Uint8Array) as typeof message
  expect(result).toEqual(message)
  expect(result.result.fonts[1]!.bytes!.buffer.byteLength).toBe(70_000)
  expect(decodeMessage(encodeMessage(Buffer.from('ab')) as Uint8Array)).toEqual(
    new Uint8Array([97, 98]),
  )
  expect(encodeMessage({ id: 2, args: ['a'] })).toBe('{"id":2,"args":["a"]}')
})

test('a forged frame cannot pollute prototypes', () => {
  const text = new TextEncoder().encode(
    '{"message":{},"attachments":[{"path":["__proto__","polluted"],"length":0}]}',
  )
  // The length prefix is big-endian, and this text is shorter than 256 bytes, so its length fits
  // in the last byte.
  const frame = Buffer.concat([Buffer.from([0, 0, 0, text.length]), text])
  expect(() => decodeMessage(frame)).toThrow('Invalid attachment path')
  expect('polluted' in {}).toBe(false)
})
