/*
 * Declares the routes that return the signed-in account, exchange a sign-in token for a session
 * and sign out. The handlers keep no state of their own: accounts and sessions live in `records`,
 * and the client holds its session as a cookie.
 */
import { HttpError } from '../http/http-error'
import { jsonBody } from '../http/read-body'
import type { Route } from '../http/route'
import type { Records } from '../records/records'
import { publicAccount } from './account'
import {
  endSession,
  expiredSessionCookieHeader,
  sessionCookieHeader,
  startSession,
} from './sessions'
import { redeemSignInToken } from './sign-in-token'

export function accountRoutes(records: Records): Route[] {
  return [
    {
      method: 'GET',
      pattern: '/api/me',
      // Requires a `userId` that has a stored account.
      handle: ({ userId }) => ({ data: { user: publicAccount(records.accounts.get(userId)!) } }),
    },
    {
      method: 'POST',
      pattern: '/api/auth/desktop-login/exchange',
      handle(request) {
        // `String` makes a missing or non-text token a string too.
        const accountId = redeemSignInToken(records, String(jsonBody(request).token ?? ''))
        const account = accountId && records.accounts.get(accountId)
        // A token that isn't accepted and an account that no longer exists get the same answer.
        if (!account) {
          throw new HttpError(401, 'TOKEN_INVALID', '登录授权已失效，请在客户端重新登录。')
        }
        const { cookieValue } = startSession(records, account.id)
        return {
          headers: { 'Set-Cookie': sessionCookieHeader(cookieValue) },
          data: { user: publicAccount(account) },
        }
      },
    },
    {
      method: 'POST',
      pattern: '/api/auth/logout',
      handle({ headers }) {
        endSession(records, headers)
        return { headers: { 'Set-Cookie': expiredSessionCookieHeader() }, data: { ok: true } }
      },
    },
  ]
}
