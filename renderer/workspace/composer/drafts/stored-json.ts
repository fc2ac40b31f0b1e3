import * as v from 'valibot'

/** Reads a JSON value from web storage; `undefined` if it is missing, malformed or unreadable. */
export function readStoredJson<const Schema extends v.GenericSchema>(
  getText: () => string | null,
  schema: Schema,
): v.InferOutput<Schema> | undefined {
  try {
    return v.parse(schema, JSON.parse(getText() ?? 'null'))
  } catch {
    // A draft is a convenience; the page starts empty without it.
    return undefined
  }
}
