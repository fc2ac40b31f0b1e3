/** Undefined for an empty list, which the format omits. */
export function nonEmpty<T>(list: T[] | undefined): T[] | undefined {
  return list?.length ? list : undefined
}
