import { DesktopApiError } from './desktop-api-error'

export const DEV_BRIDGE_ERROR = 'DESKTOP_DEV_BRIDGE_ERROR'

interface DevReply {
  error?: { code?: string; message?: string } | null
}

/** Asks the development server for what the host would do, when the page runs in a plain browser. */
export async function devBridgeRequest<Reply>(
  route: string,
  body: unknown = {},
  signal?: AbortSignal,
): Promise<Reply> {
  const response = await fetch(`/__desktop-dev${route}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    signal,
  })
  const reply: (Reply & DevReply) | null = await response.json().catch(() => null)
  if (!response.ok || reply?.error) {
    throw new DesktopApiError(
      reply?.error?.code || DEV_BRIDGE_ERROR,
      reply?.error?.message || `Desktop dev bridge failed (${response.status}).`,
      response.status,
    )
  }
  return reply as Reply
}
