interface LruLimits<Value> {
  maxEntries: number
  maxSize?: number
  sizeOf?(value: Value): number
}

/** Loads each key once at a time, and keeps the most recently used results within its limits. */
export class LruCache<Key, Value> {
  /** The entries are ordered from the least to the most recently used. */
  private readonly values = new Map<Key, Value>()
  private readonly pending = new Map<Key, Promise<Value>>()

  constructor(private readonly limits: LruLimits<Value>) {}

  async getOrLoad(key: Key, load: () => Promise<Value>): Promise<Value> {
    const cached = this.values.get(key)
    if (cached !== undefined) return this.add(key, cached)
    const loading =
      this.pending.get(key) ??
      load()
        .then((value) => this.add(key, value))
        .finally(() => this.pending.delete(key))
    this.pending.set(key, loading)
    return loading
  }

  clear(): void {
    this.values.clear()
  }

  private add(key: Key, value: Value): Value {
    if (!this.fits([value])) return value
    this.values.delete(key)
    this.values.set(key, value)
    for (const oldest of this.values.keys()) {
      if (this.fits([...this.values.values()])) break
      this.values.delete(oldest)
    }
    return value
  }

  private fits(values: Value[]): boolean {
    const { maxEntries, maxSize = 0, sizeOf = () => 0 } = this.limits
    const size = values.reduce((sum, value) => sum + sizeOf(value), 0)
    return values.length <= maxEntries && size <= maxSize
  }
}
