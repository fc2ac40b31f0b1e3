/** `Object.keys`, typed for a record that holds no keys beyond those of its type. */
export function keysOf<T extends object>(record: T): (keyof T & string)[] {
  return Object.keys(record) as (keyof T & string)[]
}

export function pickKeys<T extends object, K extends keyof T>(
  record: T,
  keys: Iterable<K>,
): Pick<T, K> {
  const picked = {} as Pick<T, K>
  for (const key of keys) picked[key] = record[key]
  return picked
}

export function omitKeys<T extends object, K extends keyof T>(
  record: T,
  keys: readonly K[],
): Omit<T, K> {
  const omitted = new Set<keyof T>(keys)
  return pickKeys(
    record,
    keysOf(record).filter((key) => !omitted.has(key)),
  ) as Omit<T, K>
}

/** Like `Object.assign`, but skips the entries whose value is `undefined`. */
export function assignDefined<T extends object>(target: T, source: Partial<T>): T {
  for (const key of keysOf(source)) {
    const value = source[key]
    if (value !== undefined) target[key] = value
  }
  return target
}

/** A copy without the entries whose value is `undefined`. */
export function definedEntries<T extends object>(record: T): Partial<T> {
  return assignDefined<Partial<T>>({}, record)
}

/** A new list with a shallow copy of each entry. */
export function copyEntries<T extends object>(entries: readonly T[]): T[] {
  return entries.map((entry) => ({ ...entry }))
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return (
    typeof value === 'object' &&
    value !== null &&
    !Array.isArray(value) &&
    !ArrayBuffer.isView(value)
  )
}

/** Structural equality of field values: primitives, lists, byte arrays and plain records. */
export function valuesEqual(a: unknown, b: unknown): boolean {
  if (a === b || Object.is(a, b)) return true
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((entry, index) => valuesEqual(entry, b[index]))
  }
  if (a instanceof Uint8Array && b instanceof Uint8Array) {
    return a.length === b.length && a.every((byte, index) => byte === b[index])
  }
  if (!isRecord(a) || !isRecord(b)) return false
  const keys = Object.keys(a)
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => Object.hasOwn(b, key) && valuesEqual(a[key], b[key]))
  )
}

/** The value, or `undefined` where it equals the default and can be left out. */
export function unless<T>(defaultValue: NoInfer<T>, value: T): T | undefined {
  return value === defaultValue ? undefined : value
}

export function isEmpty(record: object): boolean {
  return Object.keys(record).length === 0
}
