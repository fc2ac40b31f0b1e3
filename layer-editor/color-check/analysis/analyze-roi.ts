/*
 * Decides whether the text in a box of an image has the color it is said to have. The checks build
 * on each other, and the first to fail ends the analysis with its reason: size, opacity, a ring of
 * background pixels, color clusters, then text-like strokes. Candidates arrive best first, so the
 * first one is the winner, and its color is compared with the current one once no rival color is
 * found.
 */
import type { BoundsRect } from '../../../engine/document/records/point'
import { currentColorBlendSupport } from './blend-support'
import { type Candidate, findCandidates } from './candidates'
import { clusterColors, findBackground } from './clusters'
import { distance, hex, lab, parseHex } from './oklab'
import {
  clipBox,
  cropRegion,
  isOpaque,
  isSupportedBoxSize,
  pixelColor,
  type Region,
  type RgbaImage,
} from './region'

export interface RoiAnalysis {
  /** "candidate": a color was found, but there is no valid one to compare it with. */
  status: 'passed' | 'corrected' | 'uncertain' | 'candidate'
  reason: string
  /** The text's color and how well the pixels support it, if one was found. */
  color?: string
  score?: number
}

const MIN_RING_PIXELS = 20
/** These thresholds are distances in OKLab. */
const MAX_CORE_SPREAD = 0.045
const MAX_PASSING_DISTANCE = 0.065
const MIN_CORRECTING_DISTANCE = 0.12
const MIN_RIVAL_DISTANCE = 0.1

const MIN_RIVAL_PIXELS = 12
const MIN_RIVAL_SHARE = 0.12
const MAX_RIVAL_OVERLAP = 0.55

/** Finds the color of the text in a box of the image and compares it with `currentColor`. */
export function analyzeRoi(image: RgbaImage, box: BoundsRect, currentColor: string): RoiAnalysis {
  const clipped = clipBox(image, box)
  if (!isSupportedBoxSize(clipped)) return uncertain('unsupported-roi-size')
  const region = cropRegion(image, clipped)
  if (!isOpaque(region)) return uncertain('transparent-source')
  // A box that fills the image leaves no ring to take the background from.
  if (region.ringPixels.length < MIN_RING_PIXELS) return uncertain('missing-background-ring')

  const clusters = clusterColors(region)
  if (!clusters) return uncertain('no-color-contrast')
  const background = findBackground(region, clusters)
  if (!background) return uncertain('background-too-complex')

  const candidates = findCandidates(region, clusters, background)
  const [winner] = candidates
  if (!winner) return uncertain('no-reliable-text-components')
  if (hasRivalColors(region, candidates, winner)) return uncertain('multiple-foreground-colors')
  if (winner.spread > MAX_CORE_SPREAD) return uncertain('foreground-color-not-uniform')

  // The color is that of an actual pixel, not an average. Results from here on carry it, even the
  // uncertain ones.
  const found = { color: hex(pixelColor(region, winner.pixel)), score: winner.score }
  const fill = parseHex(currentColor)
  if (!fill) return { ...found, status: 'candidate', reason: 'spatial-text-color-candidate' }
  // A distance of 0.06 passes, 0.09 is too close to call, and 0.12 or more goes on to the blend
  // check.
  const difference = distance(lab(fill), 0, region.lab, winner.pixel)
  if (difference <= MAX_PASSING_DISTANCE) {
    return { ...found, status: 'passed', reason: 'current-color-supported' }
  }
  if (difference < MIN_CORRECTING_DISTANCE) {
    return { ...found, ...uncertain('small-color-difference') }
  }
  if (currentColorBlendSupport(region, clusters, background, winner.strokes, fill)) {
    return { ...found, ...uncertain('current-color-may-be-antialiased') }
  }
  return { ...found, status: 'corrected', reason: 'different-spatial-text-color' }
}

function uncertain(reason: string): RoiAnalysis {
  return { status: 'uncertain', reason }
}

/** Whether two candidates differ in color and form separate strokes of significant area. */
function hasRivalColors({ lab }: Region, candidates: Candidate[], winner: Candidate): boolean {
  // With 200 stroke pixels in the winner, both rivals need at least 24; with 50, the floor of 12
  // applies.
  const minArea = Math.max(MIN_RIVAL_PIXELS, MIN_RIVAL_SHARE * winner.strokes.pixels.length)
  const areRivals = (a: Candidate, b: Candidate) => {
    const smallerArea = Math.min(a.strokes.pixels.length, b.strokes.pixels.length)
    // Two shades of one text can cover the same strokes. If they share 60 of the smaller one's 100
    // pixels, they are no rivals; if they share 50, they are.
    return (
      distance(lab, a.pixel, lab, b.pixel) > MIN_RIVAL_DISTANCE &&
      smallerArea >= minArea &&
      a.strokes.pixels.filter((index) => b.strokes.mask[index]).length <
        MAX_RIVAL_OVERLAP * smallerArea
    )
  }
  // Tests each pair once, so two lesser candidates can also make the result uncertain.
  return candidates.some((a, index) => candidates.slice(index + 1).some((b) => areRivals(a, b)))
}
