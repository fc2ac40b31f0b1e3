import { isJsonObject } from '../files/json-file-store'

/** The reply's JSON; any other text counts as the data of a reply, an empty one as none. */
export function parseReply(text: string): unknown {
  if (!text) return null
  try {
    return JSON.parse(text)
  } catch {
    return { data: text, error: null }
  }
}

export interface ReplyParts {
  readonly data: unknown
  readonly isError: boolean
  /** The service's own message for the user; empty when it gives none. */
  readonly message: string
}

export function readEnvelope(reply: unknown): ReplyParts {
  const { data, error } = isJsonObject(reply) ? reply : {}
  const message = isJsonObject(error) && typeof error.message === 'string' ? error.message : ''
  return { data, isError: Boolean(error), message }
}
