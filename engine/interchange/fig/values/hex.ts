/**
 * Converts bytes to lower-case hex through a lookup table and back, accepting either letter case.
 */
const HEX_BY_BYTE = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'))

export function bytesToHex(bytes: Uint8Array): string {
  let hex = ''
  for (const byte of bytes) hex += HEX_BY_BYTE[byte]
  return hex
}

export function hexToBytes(hex: string): Uint8Array {
  if (hex.length % 2 !== 0) throw new Error('Hex string must contain an even number of characters')
  // `Number.parseInt` would read a pair such as "1g" as 1, so invalid characters must be caught
  // first.
  if (/[^0-9a-f]/i.test(hex)) throw new Error('Hex string contains invalid characters')
  return Uint8Array.from(hex.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16))
}
