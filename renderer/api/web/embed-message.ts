import * as v from 'valibot'

export const EMBED_TOKEN_PARAMETER = 'desktop_embed_token'
export const API_REQUEST = 'orvanta.desktop.apiRequest'
export const API_RESPONSE = 'orvanta.desktop.apiResponse'

const trimmedString = v.fallback(v.pipe(v.string(), v.trim()), '')

/** A message from an embedded page; missing and malformed fields read as "". */
const EmbedMessageSchema = v.object({
  type: v.string(),
  token: v.string(),
  requestId: v.fallback(v.string(), ''),
  request: v.optional(v.unknown()),
  designerId: trimmedString,
  projectId: trimmedString,
})
export type EmbedMessage = v.InferOutput<typeof EmbedMessageSchema>

/** Returns the message only if it comes from `webOrigin` and carries this page's token. */
export function readEmbedMessage(
  event: Pick<MessageEvent, 'origin' | 'data'>,
  webOrigin: string,
  token: string,
): EmbedMessage | undefined {
  if (!webOrigin || event.origin !== webOrigin) return undefined
  const message = v.safeParse(EmbedMessageSchema, event.data)
  return message.success && message.output.token === token ? message.output : undefined
}

export function postEmbedMessage(
  target: MessageEventSource | null,
  targetOrigin: string,
  message: unknown,
): void {
  target?.postMessage?.(message, { targetOrigin })
}
