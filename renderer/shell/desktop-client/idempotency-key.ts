/** The key by which the service knows a repeated request; it does the work only once. */
export function idempotencyKey(headers: Record<string, string> = {}): string | undefined {
  return Object.entries(headers).find(
    ([name, value]) => name.toLowerCase() === 'idempotency-key' && value.trim() !== '',
  )?.[1]
}
