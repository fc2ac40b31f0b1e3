import * as v from 'valibot'

interface UnreadValues {
  /** The original values of the fields that the schema reads differently or not at all. */
  unread?: Record<string, unknown>
}

/** Makes an object schema keep the values that it can't read, for `restoreUnread`. */
export function keepUnread<Output extends object>(
  schema: v.GenericSchema<unknown, Output>,
): v.GenericSchema<unknown, Output & UnreadValues> {
  return v.pipe(
    v.unknown(),
    v.rawTransform(({ dataset, addIssue, NEVER }) => {
      const { success, output, issues } = v.safeParse(schema, dataset.value)
      if (success) return withUnread(new Map(Object.entries(dataset.value as object)), output)
      addIssue({ message: issues[0].message })
      return NEVER
    }),
  )
}

function withUnread<Output extends object>(
  original: ReadonlyMap<string, unknown>,
  read: Output,
): Output & UnreadValues {
  const unread = Object.entries(read).flatMap(([key, value]) =>
    isSameJson(original.get(key), value) ? [] : [[key, original.get(key)]],
  )
  return unread.length === 0 ? read : { ...read, unread: Object.fromEntries(unread) }
}

/** The object to send: a field that hasn't changed since it was read has its original value. */
export function restoreUnread(schema: v.GenericSchema<unknown, object>, record: object): object {
  const { unread, ...values }: UnreadValues & Record<string, unknown> = { ...record }
  if (!unread) return record
  const read = new Map(Object.entries(v.parse(schema, { ...values, ...unread })))
  for (const [key, original] of Object.entries(unread)) {
    if (isSameJson(values[key], read.get(key))) values[key] = original
  }
  return values
}

function isSameJson(a: unknown, b: unknown): boolean {
  return a === b || JSON.stringify(a) === JSON.stringify(b)
}
