/** File systems allow 255 bytes. The rest is for the number that makes a taken name unique. */
const MAX_NAME_BYTES = 240

/** Shortens a file name to what file systems allow, keeping its extension. */
export function shortenFileName(name: string): string {
  if (Buffer.byteLength(name) <= MAX_NAME_BYTES) return name
  const extension = /\.\w{1,10}$/.exec(name)?.[0] ?? ''
  const stem = Buffer.from(name).subarray(0, MAX_NAME_BYTES - extension.length)
  // With `stream`, the decoder omits a character that was cut in two.
  return new TextDecoder().decode(stem, { stream: true }) + extension
}
