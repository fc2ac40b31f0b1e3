import { randomBytes } from 'node:crypto'
import type { Records } from '../records/records'

const LIFETIME_MS = 5 * 60_000

export function issueSignInToken(records: Records, accountId: string): string {
  const id = randomBytes(24).toString('hex')
  records.signInTokens.put({ id, accountId, expiresAt: Date.now() + LIFETIME_MS })
  return id
}

/**
 * Consumes the token and returns its account id, or undefined if it is used, expired or unknown.
 */
export function redeemSignInToken(records: Records, id: string): string | undefined {
  const token = records.signInTokens.get(id)
  records.signInTokens.remove(id)
  return token && token.expiresAt > Date.now() ? token.accountId : undefined
}
