/** An object of the graphics library, which the garbage collector does not free. */
interface Deletable {
  delete(): void
}

/** Hands an object to the enclosing `withOwned` and returns it. */
export type Own = <T extends Deletable | null>(object: T) => T

/** Runs `use` with the object and deletes the object afterwards, also when `use` throws. */
export function deleteAfter<T extends Deletable, R>(object: T, use: (object: T) => R): R {
  try {
    return use(object)
  } finally {
    object.delete()
  }
}

/** Like `deleteAfter` for several objects: all that were passed to `own`, last first. */
export function withOwned<R>(work: (own: Own) => R): R {
  const owned: (Deletable | null)[] = []
  try {
    return work((object) => {
      owned.push(object)
      return object
    })
  } finally {
    deleteAll(owned.reverse())
  }
}

export function deleteAll(objects: Iterable<Deletable | null | undefined>): void {
  for (const object of objects) object?.delete()
}
