import * as v from 'valibot'

// Building blocks for schemas of service data: a newer or sloppy service must not break a page.

/** An object that keeps its unknown fields at run time. */
export function openObject<const Entries extends v.ObjectEntries>(entries: Entries) {
  // Typed as a plain object: the index signature of `looseObject` would let misspelled fields
  // compile.
  return v.looseObject(entries) as unknown as v.ObjectSchema<Entries, undefined>
}

/** An optional field. `null` is kept, and a malformed value reads as absent. */
export function maybe<const Schema extends v.GenericSchema>(schema: Schema) {
  return v.fallback(v.nullish(schema), undefined)
}

export const maybeString = maybe(v.string())
export const maybeNumber = maybe(v.number())
export const maybeBoolean = maybe(v.boolean())

/** A list without its malformed items; anything but an array reads as an empty list. */
export function listOf<const Schema extends v.GenericSchema>(item: Schema) {
  return v.pipe(
    v.fallback(v.array(v.unknown()), () => []),
    v.transform((values) =>
      values.flatMap((value): v.InferOutput<Schema>[] => {
        const result = v.safeParse(item, value)
        return result.success ? [result.output] : []
      }),
    ),
  )
}

/** Any string, with the values we know suggested by the type: the service may add others. */
export function openEnum<Known extends string>() {
  return v.custom<Known | (string & {})>((value) => typeof value === 'string')
}
