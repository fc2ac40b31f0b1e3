/** For ids of client-side messages and for idempotency keys. */
export function prefixedUniqueId(prefix: string): string {
  return `${prefix}-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`
}
