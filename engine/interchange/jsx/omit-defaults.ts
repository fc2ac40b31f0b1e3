export function ifAbove(threshold: number, value: number | undefined): number | undefined {
  return value !== undefined && value > threshold ? value : undefined
}

/** The entries that have a value, in their order. */
export function presentEntries<Value>(
  record: Readonly<Record<string, Value | undefined>>,
): [string, Value][] {
  return Object.entries(record).filter((entry): entry is [string, Value] => entry[1] !== undefined)
}
