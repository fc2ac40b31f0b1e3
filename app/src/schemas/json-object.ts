import * as v from 'valibot'

export type JsonObject = Record<string, unknown>

export function isJsonObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Unlike valibot's object schemas, rejects arrays. */
export const JsonObjectSchema = v.custom<JsonObject>(isJsonObject)

/** Returns undefined for invalid JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
