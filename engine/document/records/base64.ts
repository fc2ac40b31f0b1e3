/** `String.fromCharCode` takes its bytes as arguments, and engines limit how many those may be. */
const BLOCK_BYTES = 0x8000

export function bytesToBase64(bytes: Uint8Array): string {
  let binary = ''
  for (let start = 0; start < bytes.length; start += BLOCK_BYTES) {
    binary += String.fromCharCode(...bytes.subarray(start, start + BLOCK_BYTES))
  }
  return btoa(binary)
}

/** Skips white space and throws on any other character outside the alphabet. */
export function base64ToBytes(text: string): Uint8Array {
  const binary = atob(text)
  const bytes = new Uint8Array(binary.length)
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index)
  return bytes
}
