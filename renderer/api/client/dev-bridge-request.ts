/*
 * Posts JSON to the development server and turns an error status or an `error` in the body into a
 * `DesktopApiError`. If the server cannot be reached, the rejection from `fetch` passes through
 * unchanged.
 */
import { DesktopApiError } from './desktop-api-error'

/**
 * `sendApiRequest` treats this code as a network failure and may retry on it.
 */
export const DEV_BRIDGE_ERROR = 'DESKTOP_DEV_BRIDGE_ERROR'

interface ErrorBody {
  error?: { code?: string; message?: string } | null
}

/** Sends a bridge call to the development server, when the page runs in a plain browser. */
export async function devBridgeRequest<Result>(
  route: string,
  body: unknown = {},
  signal?: AbortSignal,
): Promise<Result> {
  const response = await fetch(`/__desktop-dev${route}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    signal,
  })
  const result: (Result & ErrorBody) | null = await response.json().catch(() => null)
  if (!response.ok || result?.error) {
    throw new DesktopApiError(
      result?.error?.code || DEV_BRIDGE_ERROR,
      result?.error?.message || `Desktop dev bridge failed (${response.status}).`,
      response.status,
    )
  }
  return result as Result
}
