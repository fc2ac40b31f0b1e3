import { kmeans } from 'ml-kmeans'
import { type LabColors, nearest } from './oklab'
import type { Region } from './region'

/** A region's pixels grouped by color. Clusters are named by their index in `centers`. */
export interface Clusters {
  ids: number[]
  centers: LabColors
  clusterOfPixel: Uint8Array
}

const MAX_SAMPLES = 16_000
const MAX_CLUSTERS = 8
const KMEANS_OPTIONS = {
  initialization: 'kmeans++',
  seed: 2741,
  maxIterations: 35,
  tolerance: 1e-5,
} as const

/** These thresholds are shares of the ring's pixels. */
const MIN_BACKGROUND_CLUSTER_SHARE = 0.065
const SUFFICIENT_BACKGROUND_COVERAGE = 0.88
const MIN_BACKGROUND_COVERAGE = 0.7

/** Null when the region has a single color. */
export function clusterColors({ lab, pixelCount }: Region): Clusters | null {
  const step = Math.ceil(pixelCount / MAX_SAMPLES)
  const samples: number[][] = []
  for (let offset = 0; offset < lab.length; offset += step * 3) {
    samples.push([lab[offset]!, lab[offset + 1]!, lab[offset + 2]!])
  }
  const count = countDistinctColors(samples, MAX_CLUSTERS)
  if (count < 2) return null

  const { centroids } = kmeans(samples, count, KMEANS_OPTIONS)
  const ids = [...centroids.keys()]
  const centers = Float64Array.from(centroids.flat())
  const clusterOfPixel = new Uint8Array(pixelCount).map((_, pixel) =>
    nearest(centers, ids, lab, pixel),
  )
  return { ids, centers, clusterOfPixel }
}

/** The number of the given pixels in each cluster. */
export function countByCluster(
  { ids, clusterOfPixel }: Clusters,
  pixels: Uint32Array,
): Uint32Array {
  const counts = new Uint32Array(ids.length)
  for (const pixel of pixels) counts[clusterOfPixel[pixel]!]!++
  return counts
}

/** The main clusters of the ring around the box, largest first. Null if they cover too little. */
export function findBackground({ ringPixels }: Region, clusters: Clusters): number[] | null {
  const counts = countByCluster(clusters, ringPixels)
  const background: number[] = []
  let coverage = 0
  for (const id of clusters.ids.toSorted((a, b) => counts[b]! - counts[a]!)) {
    const share = counts[id]! / ringPixels.length
    if (share < MIN_BACKGROUND_CLUSTER_SHARE) break
    background.push(id)
    coverage += share
    if (coverage >= SUFFICIENT_BACKGROUND_COVERAGE) break
  }
  return coverage < MIN_BACKGROUND_COVERAGE ? null : background
}

function countDistinctColors(samples: number[][], limit: number): number {
  const seen = new Set<string>()
  for (const sample of samples) {
    seen.add(sample.map((component) => component.toFixed(5)).join())
    if (seen.size === limit) break
  }
  return seen.size
}
