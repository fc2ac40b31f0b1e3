/** The non-blank Idempotency-Key header, by which the service deduplicates retries. */
export function findIdempotencyKey(headers: Record<string, string> = {}): string | undefined {
  return Object.entries(headers).find(
    ([name, value]) => name.toLowerCase() === 'idempotency-key' && value.trim() !== '',
  )?.[1]
}
