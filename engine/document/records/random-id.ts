/** Random bytes as lower-case hexadecimal, two digits for each byte. */
export function randomHexId(bytes = 16): string {
  if (!Number.isInteger(bytes) || bytes < 0) {
    throw new RangeError('bytes must be a non-negative integer')
  }
  const values = crypto.getRandomValues(new Uint8Array(bytes))
  return Array.from(values, (value) => value.toString(16).padStart(2, '0')).join('')
}

/** A random signed 32-bit integer. */
export function randomPasteId(): number {
  return crypto.getRandomValues(new Int32Array(1))[0]!
}
