export interface SeededRandom {
  /** A number from `min` up to, but not including, `max`. */
  float(min?: number, max?: number): number
  /** An integer from `min` to `max`, both included. */
  int(min: number, max: number): number
  chance(probability: number): boolean
  pick<T>(items: readonly T[]): T
}

/** A repeatable random sequence (mulberry32). */
export function seededRandom(seed: number): SeededRandom {
  let state = seed
  function float(min = 0, max = 1): number {
    state = (state + 0x6d2b79f5) | 0
    let bits = Math.imul(state ^ (state >>> 15), state | 1)
    bits ^= bits + Math.imul(bits ^ (bits >>> 7), bits | 61)
    return min + (((bits ^ (bits >>> 14)) >>> 0) / 2 ** 32) * (max - min)
  }
  const int = (min: number, max: number) => Math.floor(float(min, max + 1))
  return {
    float,
    int,
    chance: (probability) => float() < probability,
    pick: (items) => items[int(0, items.length - 1)]!,
  }
}
