/*
 * Stores sessions under random ids and carries each id in a cookie. Lookup and sign-out both find
 * the id through `sessionIdOf`, so they agree on which session a request belongs to.
 */
import { randomBytes } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'
import type { Records } from '../records/records'
import type { Account } from './account'

const SESSION_COOKIE = 'orvanta_session'

export function startSession(records: Records, accountId: string): { cookieValue: string } {
  const id = randomBytes(24).toString('hex')
  records.sessions.put({ id, accountId, createdAt: new Date().toISOString() })
  return { cookieValue: id }
}

export function sessionCookies(cookieValue: string): Record<string, string> {
  return { [SESSION_COOKIE]: cookieValue }
}

export function sessionCookieHeader(cookieValue: string): string {
  // `Max-Age` is in seconds: 2592000 is 30 days.
  return `${SESSION_COOKIE}=${cookieValue}; Path=/; HttpOnly; SameSite=Lax; Max-Age=2592000`
}

export function expiredSessionCookieHeader(): string {
  // Name and path must match those of the cookie that was set, or the browser keeps it.
  return `${SESSION_COOKIE}=; Path=/; HttpOnly; SameSite=Lax; Max-Age=0`
}

export function signedInAccount(
  records: Records,
  headers: IncomingHttpHeaders,
): Account | undefined {
  const session = records.sessions.get(sessionIdOf(headers) ?? '')
  // A session whose account is gone counts as signed out.
  return session && records.accounts.get(session.accountId)
}

export function endSession(records: Records, headers: IncomingHttpHeaders): void {
  records.sessions.remove(sessionIdOf(headers) ?? '')
}

function sessionIdOf(headers: IncomingHttpHeaders): string | undefined {
  // In "a=1; b=2" the second pair starts with a space, hence the `trim`. The first matching name
  // wins.
  for (const pair of (headers.cookie ?? '').split(';')) {
    const [name, value] = pair.trim().split('=')
    if (name === SESSION_COOKIE) return value
  }
  return undefined
}
