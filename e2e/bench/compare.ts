/** Two ways to do the same work; each call returns the milliseconds that one run took. */
export interface BenchPair {
  ours(): number | Promise<number>
  bare(): number | Promise<number>
}

/** Prints the ratio of the medians. The runs alternate, so that machine load hits both alike. */
export async function compare(
  name: string,
  aim: number | null,
  runs: number,
  pair: BenchPair,
): Promise<void> {
  const oursMs: number[] = []
  const bareMs: number[] = []
  for (let run = 0; run < runs; run++) {
    oursMs.push(await pair.ours())
    bareMs.push(await pair.bare())
  }
  const [ours, bare] = [median(oursMs), median(bareMs)]
  const ratio = (ours / bare).toFixed(2)
  const aimText = aim === null ? '' : `aim ${aim}; `
  console.log(`${name}: ${ratio} (${aimText}${ours.toFixed(1)} ms / ${bare.toFixed(1)} ms)`)
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!
}

export function elapsedMs(work: () => void): number {
  const start = performance.now()
  work()
  return performance.now() - start
}
