/** Names local messages and the requests that the service must not run twice. */
export function prefixedUniqueId(prefix: string): string {
  return `${prefix}-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`
}
