import * as v from 'valibot'

/** A field that reads as undefined when it is missing or malformed. */
export function optionalField<Schema extends v.GenericSchema>(schema: Schema) {
  return v.fallback(v.optional(schema), undefined)
}

/** A field that reads as "" when it is missing or not a string. */
export const stringField = v.fallback(v.string(), '')

/** A field that may be missing or null, but is rejected when it has the wrong type. */
export function nullishField<Schema extends v.GenericSchema>(schema: Schema) {
  return v.optional(
    v.pipe(
      v.nullable(schema),
      v.transform((value) => value ?? undefined),
    ),
  )
}
