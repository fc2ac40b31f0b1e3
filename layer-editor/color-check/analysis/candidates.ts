import type { Size } from '../../../engine/document/records/point'
import { type Clusters, countByCluster } from './clusters'
import { distance, type LabColors, nearest } from './oklab'
import type { Region } from './region'
import { findTextStrokes, type TextStrokes } from './text-strokes'

/** A color that forms text-like strokes. */
export interface Candidate {
  strokes: TextStrokes
  /** The region's pixel that represents the color. */
  pixel: number
  /** The median distance of the strokes' core pixels from the candidate's color. */
  spread: number
  /** The distance of the candidate's cluster from the background. */
  contrast: number
  /** The score ranges from 0 to 1. */
  score: number
}

/** For each pixel of the box, the nearest background cluster and the distance from its center. */
interface Backdrop {
  cluster: Uint8Array
  distance: Float64Array
}

const MIN_CLUSTER_PIXELS = 8
const MIN_CONTRAST = 0.065
const FULL_CONTRAST = 0.25
const MIN_DISTANCE_FROM_BACKGROUND = 0.045
const MAX_DISTANCE_RATIO = 1.1
const MIN_COSINE = 0.88
const CORE_SHARE = 0.35
const MIN_CORE_PIXELS = 8

/** Returns the candidates, best first. */
export function findCandidates(
  region: Region,
  clusters: Clusters,
  background: number[],
): Candidate[] {
  const { centers } = clusters
  const insideCounts = countByCluster(clusters, region.boxPixels)
  const backdrop = measureBackdrop(region, centers, background)
  const candidates: Candidate[] = []
  for (const id of clusters.ids) {
    if (background.includes(id) || insideCounts[id]! < MIN_CLUSTER_PIXELS) continue
    const contrast = distance(centers, nearest(centers, background, centers, id), centers, id)
    if (contrast < MIN_CONTRAST) continue
    const strokes = findTextStrokes(clusterMask(region, backdrop, centers, id), region.box)
    if (!strokes) continue
    candidates.push({
      strokes,
      contrast,
      score: supportScore(strokes, contrast, region.box),
      ...coreColor(region, backdrop, strokes),
    })
  }
  return candidates.sort((a, b) => b.score - a.score || b.contrast - a.contrast)
}

function measureBackdrop(
  { lab, boxPixels }: Region,
  centers: LabColors,
  background: number[],
): Backdrop {
  const cluster = Uint8Array.from(boxPixels, (pixel) => nearest(centers, background, lab, pixel))
  return {
    cluster,
    distance: Float64Array.from(cluster, (id, index) =>
      distance(centers, id, lab, boxPixels[index]!),
    ),
  }
}

/** Masks the box's pixels whose color lies between their background's and the cluster's. */
function clusterMask(
  { lab, boxPixels }: Region,
  backdrop: Backdrop,
  centers: LabColors,
  id: number,
): Uint8Array {
  return new Uint8Array(boxPixels.length).map((_, index) => {
    const pixel = boxPixels[index]!
    const fromBackground = backdrop.distance[index]!
    if (fromBackground < MIN_DISTANCE_FROM_BACKGROUND) return 0
    if (distance(lab, pixel, centers, id) >= MAX_DISTANCE_RATIO * fromBackground) return 0
    const origin = backdrop.cluster[index]!
    let dot = 0
    for (let axis = 0; axis < 3; axis++) {
      const start = centers[origin * 3 + axis]!
      dot += (lab[pixel * 3 + axis]! - start) * (centers[id * 3 + axis]! - start)
    }
    return Number(dot / (fromBackground * distance(centers, id, centers, origin)) > MIN_COSINE)
  })
}

/** Anti-aliased edges blend with the background, so only the pixels farthest from it count. */
function coreColor(
  { lab, boxPixels }: Region,
  backdrop: Backdrop,
  { pixels }: TextStrokes,
): Pick<Candidate, 'pixel' | 'spread'> {
  const core = pixels
    .toSorted((a, b) => backdrop.distance[b]! - backdrop.distance[a]! || a - b)
    .subarray(0, Math.max(MIN_CORE_PIXELS, Math.floor(CORE_SHARE * pixels.length)))
    .map((index) => boxPixels[index]!)
  const center = Float64Array.from([0, 1, 2], (axis) => median(core, (at) => lab[at * 3 + axis]!))
  const pixel = nearest(lab, core, center, 0)
  return { pixel, spread: median(core, (at) => distance(lab, at, lab, pixel)) }
}

function median(pixels: Uint32Array, measure: (pixel: number) => number): number {
  return Float64Array.from(pixels, measure).sort()[Math.floor(pixels.length / 2)]!
}

function supportScore(strokes: TextStrokes, contrast: number, box: Size): number {
  const expectedComponents = Math.max(2, box.width / box.height)
  return (
    0.3 * strokes.coverage +
    0.25 * strokes.keptRatio +
    0.15 * strokes.spanX +
    0.15 * Math.min(1, strokes.components.length / expectedComponents) +
    0.15 * Math.min(1, contrast / FULL_CONTRAST)
  )
}
