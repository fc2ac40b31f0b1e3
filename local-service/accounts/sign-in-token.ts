import { randomBytes } from 'node:crypto'
import type { Records } from '../records/records'

/** Carries a web sign-in over to the desktop client; serves once. */
export interface SignInToken {
  id: string
  accountId: string
  expiresAt: number
}

const LIFETIME_MS = 5 * 60_000

export function issueSignInToken(records: Records, accountId: string): string {
  const id = randomBytes(24).toString('hex')
  records.signInTokens.put({ id, accountId, expiresAt: Date.now() + LIFETIME_MS })
  return id
}

/** The account that the token signs in; nothing for a used, outdated or unknown one. */
export function redeemSignInToken(records: Records, id: string): string | undefined {
  const token = records.signInTokens.get(id)
  records.signInTokens.remove(id)
  return token && token.expiresAt > Date.now() ? token.accountId : undefined
}
