/*
 * Hashes passwords with scrypt and checks them against the stored `salt:digest` text.
 */
import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'

export function hashPassword(password: string): string {
  // The hex text itself is the salt, so verification must not decode it.
  const salt = randomBytes(16).toString('hex')
  return `${salt}:${scryptSync(password, salt, 32).toString('hex')}`
}

export function verifyPassword(password: string, hash: string): boolean {
  const [salt = '', digest = ''] = hash.split(':')
  const actual = scryptSync(password, salt, 32)
  const expected = Buffer.from(digest, 'hex')
  // `timingSafeEqual` throws on different lengths, so they are compared first.
  return actual.length === expected.length && timingSafeEqual(actual, expected)
}
