export const API_REQUEST = 'orvanta.desktop.apiRequest'
export const API_RESPONSE = 'orvanta.desktop.apiResponse'

/** What a framed page may say; every field but the token is still unchecked. */
export interface EmbedMessage {
  type?: unknown
  token?: unknown
  requestId?: unknown
  request?: unknown
  designerId?: unknown
  projectId?: unknown
}

/** The message when it comes from the web site and carries the page's own token. */
export function readEmbedMessage(
  event: Pick<MessageEvent, 'origin' | 'data'>,
  webOrigin: string,
  token: string,
): EmbedMessage | undefined {
  if (!webOrigin || event.origin !== webOrigin) return undefined
  const message: unknown = event.data
  if (typeof message !== 'object' || message === null) return undefined
  return (message as EmbedMessage).token === token ? message : undefined
}

export function postEmbedMessage(
  target: MessageEventSource | null,
  targetOrigin: string,
  message: unknown,
): void {
  target?.postMessage?.(message, { targetOrigin })
}
