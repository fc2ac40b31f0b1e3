/*
 * Covers a round trip between two instances that share a key, a fresh nonce for each encryption,
 * tampering and a missing key.
 */
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { createStringEncryption } from './string-encryption'

test('decrypt round-trips and rejects tampered data', () => {
  const key = randomBytes(32)
  const encryption = createStringEncryption(() => key)
  const encrypted = encryption.encrypt('密钥 sk-1')
  expect(createStringEncryption(() => key).decrypt(encrypted)).toBe('密钥 sk-1')
  expect(encryption.encrypt('密钥 sk-1')).not.toEqual(encrypted)

  // Flips one bit of the ciphertext, which follows the nonce and the tag, so the tag no longer
  // matches.
  encrypted[encrypted.length - 1]! ^= 1
  expect(() => encryption.decrypt(encrypted)).toThrow()
  expect(createStringEncryption(() => undefined).isAvailable()).toBe(false)
})
