const FNV_OFFSET_BASIS = 2166136261
const FNV_PRIME = 16777619
const LANES = 5

/** The key of an image in the graph's image store: five interleaved FNV-1a hashes, in hex. */
export function hashImageBytes(bytes: Uint8Array): string {
  const lanes = new Uint32Array(LANES).fill(FNV_OFFSET_BASIS)
  const mix = (lane: number, value: number) => {
    lanes[lane] = Math.imul(lanes[lane]! ^ value, FNV_PRIME)
  }
  for (let index = 0; index < bytes.length; index++) mix(index % LANES, bytes[index]!)
  mix(LANES - 1, bytes.length)
  return Array.from(lanes, (lane) => lane.toString(16).padStart(8, '0')).join('')
}
