/*
 * Thin wrappers that fix the HTTP method and pass the rest to `desktopClient.apiRequest`. Only
 * `apiPost` takes headers, so an Idempotency-Key, which makes a POST retryable, can be given
 * there.
 */
import type { DesktopApiRequest } from '../../../contract/api'
import { desktopClient } from './desktop-client'

export function apiGet(
  path: string,
  searchParams?: DesktopApiRequest['searchParams'],
): Promise<unknown> {
  return desktopClient.apiRequest({ path, method: 'GET', searchParams })
}

export function apiPost(
  path: string,
  body?: unknown,
  headers?: Record<string, string>,
): Promise<unknown> {
  return desktopClient.apiRequest({ path, method: 'POST', body, headers })
}

export function apiPatch(path: string, body?: unknown): Promise<unknown> {
  return desktopClient.apiRequest({ path, method: 'PATCH', body })
}
