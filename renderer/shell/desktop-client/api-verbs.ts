/*
 * Fixes the HTTP method and the reply type for calls that go through desktopClient.apiRequest,
 * whose errors reach the caller unchanged.
 */
import type { DesktopApiRequest } from '../../../contract/api'
import { desktopClient } from './desktop-client'

export function apiGet<Data>(
  path: string,
  searchParams?: DesktopApiRequest['searchParams'],
): Promise<Data> {
  return desktopClient.apiRequest<Data>({ path, method: 'GET', searchParams })
}

/**
 * The headers can carry an Idempotency-Key, without which a failed POST is not repeated.
 */
export function apiPost<Data>(
  path: string,
  body?: unknown,
  headers?: Record<string, string>,
): Promise<Data> {
  return desktopClient.apiRequest<Data>({ path, method: 'POST', body, headers })
}

export function apiPatch<Data>(path: string, body?: unknown): Promise<Data> {
  return desktopClient.apiRequest<Data>({ path, method: 'PATCH', body })
}
