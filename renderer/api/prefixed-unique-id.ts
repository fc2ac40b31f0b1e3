/** A unique id for a client-side message or an idempotency key. */
export function prefixedUniqueId(prefix: string): string {
  return `${prefix}-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`
}
