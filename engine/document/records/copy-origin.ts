type List = readonly unknown[]

const origins = new WeakMap<List, List>()

function originOf(list: List): List {
  return origins.get(list) ?? list
}

/** Records that `copy` stems from `source`; a chain of copies points at its first list. */
export function markCopyOrigin<T extends List>(source: List, copy: T): T {
  origins.set(copy, originOf(source))
  return copy
}

/** Whether both lists stem from the same list. Their contents are not compared. */
export function sameCopyOrigin(a: List, b: List): boolean {
  return originOf(a) === originOf(b)
}
