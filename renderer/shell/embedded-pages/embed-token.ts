/** A secret shared with one iframe, which authenticates its messages. */
export function createEmbedToken(): string {
  const random = globalThis.crypto?.getRandomValues?.bind(crypto)
  if (!random) return Date.now().toString(36) + Math.random().toString(36).slice(2)
  return Array.from(random(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  )
}
