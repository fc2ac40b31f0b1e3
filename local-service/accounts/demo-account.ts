/*
 * Stores a demo account with a fixed id and password unless that id is already taken.
 */
import type { Records } from '../records/records'
import { hashPassword } from './password'

export const DEMO_ACCOUNT_ID = 'user-lin-xiaozhou'
export const DEMO_LOGIN_NAME = 'lin'
export const DEMO_PASSWORD = 'orvanta'

/** Creates the demo account used in development and tests. */
export function ensureDemoAccount(records: Records): void {
  // Makes repeated calls harmless: an existing account keeps its current values and isn't hashed
  // again.
  if (records.accounts.get(DEMO_ACCOUNT_ID)) return
  records.accounts.put({
    id: DEMO_ACCOUNT_ID,
    loginName: DEMO_LOGIN_NAME,
    passwordHash: hashPassword(DEMO_PASSWORD),
    displayName: '林晓舟',
    avatarUrl: '',
    isVip: false,
    role: 'user',
  })
}
