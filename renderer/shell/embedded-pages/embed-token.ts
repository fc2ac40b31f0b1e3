/** Known only to one page and the frame in it: whoever sends it back speaks for that frame. */
export function createEmbedToken(): string {
  const random = globalThis.crypto?.getRandomValues?.bind(crypto)
  if (!random) return Date.now().toString(36) + Math.random().toString(36).slice(2)
  return Array.from(random(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  )
}
