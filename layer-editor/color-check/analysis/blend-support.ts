/*
 * Tests whether stroke pixels can be explained as a given fill mixed with the background. Each
 * pixel is projected onto the line from a background color to the fill, which yields an alpha, and
 * fits if blending at that alpha comes close to its color. Fits are counted over all strokes and
 * again per component, so a good total can't hide components that don't match.
 */
import { clamp } from '../../../engine/document/records/clamp'
import type { BoundsRect } from '../../../engine/document/records/point'
import type { Clusters } from './clusters'
import { distance, encodeSrgb, lab, linear, nearest, type Rgb8 } from './oklab'
import { pixelColor, type Region } from './region'
import type { TextStrokes } from './text-strokes'

interface BlendSpace {
  decode(byte: number): number
  encode(value: number): number
}

/** Renderers anti-alias either in gamma-encoded or in linear light. */
const BLEND_SPACES: BlendSpace[] = [
  { decode: (byte) => byte / 255, encode: (value) => Math.round(255 * value) },
  { decode: (byte) => linear[byte]!, encode: (value) => Math.round(255 * encodeSrgb(value)) },
]
const MIN_SQUARED_BLEND_RANGE = 0.0025
const MIN_ALPHA = 0.3
/**
 * Slightly above 1 to leave room for rounding; the blend itself caps alpha at 1.
 */
const MAX_ALPHA = 1.02
const MAX_BLEND_ERROR = 0.035

const MIN_SAMPLES = 12
const MIN_FITTING_SHARE = 0.85
const MIN_COMPONENT_SAMPLES = 3
const MIN_COMPONENT_FITTING_SHARE = 0.8
const MIN_SUPPORTED_COMPONENTS = 2
const MIN_SUPPORTED_SHARE = 0.8

/**
 * Whether the strokes could be `fill` blended over the background. Thin strokes never reach their
 * full color, so a correction would replace the right color with a paler one.
 */
export function currentColorBlendSupport(
  region: Region,
  clusters: Clusters,
  background: number[],
  strokes: TextStrokes,
  fill: Rgb8,
): boolean {
  const backgroundColors = background.map((id) => ringColor(region, clusters, id))
  const fits = new Uint8Array(strokes.mask.length)
  // Strokes have many pixels but few colors.
  const fitsByColor = new Map<number, boolean>()
  // Reads each pixel's four bytes as one number to serve as a map key. The view covers the whole
  // buffer, so `rgba` must start at its beginning.
  const packedColors = new Uint32Array(region.rgba.buffer)
  let fittingCount = 0
  for (const index of strokes.pixels) {
    const pixel = region.boxPixels[index]!
    // With `??` a cached false counts as an answer and isn't computed again.
    const isFit =
      fitsByColor.get(packedColors[pixel]!) ??
      isBlendOfAny(pixelColor(region, pixel), backgroundColors, fill)
    fitsByColor.set(packedColors[pixel]!, isFit)
    fits[index] = Number(isFit)
    fittingCount += Number(isFit)
  }
  const sampleCount = strokes.pixels.length
  // Of 100 pixels, 85 must fit. The sample test comes first and keeps an empty stroke list from
  // dividing by zero.
  if (sampleCount < MIN_SAMPLES || fittingCount / sampleCount < MIN_FITTING_SHARE) return false

  // Counts cover a component's bounding box, including pixels of a neighbor that reach into it.
  // Tiny components are dropped from both sides of the share.
  const counted = strokes.components
    .map((bounds) => ({
      samples: countWithin(strokes.mask, region.box.width, bounds),
      fitting: countWithin(fits, region.box.width, bounds),
    }))
    .filter(({ samples }) => samples >= MIN_COMPONENT_SAMPLES)
  const supported = counted.filter(
    ({ samples, fitting }) => fitting / samples >= MIN_COMPONENT_FITTING_SHARE,
  )
  // Of six components five must be supported, as 4/6 is below 0.8. The minimum of two also guards
  // the division when none were counted.
  return (
    supported.length >= MIN_SUPPORTED_COMPONENTS &&
    supported.length / counted.length >= MIN_SUPPORTED_SHARE
  )
}

/** The ring's pixel that represents a background cluster. */
function ringColor(region: Region, { centers, clusterOfPixel }: Clusters, id: number): Rgb8 {
  const members = region.ringPixels.filter((pixel) => clusterOfPixel[pixel] === id)
  return pixelColor(region, nearest(region.lab, members, centers, id))
}

function isBlendOfAny(color: Rgb8, backgrounds: Rgb8[], fill: Rgb8): boolean {
  // Each pixel may match a different background and blend space than its neighbors.
  return backgrounds.some((background) =>
    BLEND_SPACES.some((space) => isBlend(color, background, fill, space)),
  )
}

function isBlend(
  color: Rgb8,
  background: Rgb8,
  fill: Rgb8,
  { decode, encode }: BlendSpace,
): boolean {
  const origin = background.map(decode)
  const fromOrigin = (target: Rgb8) => target.map((byte, axis) => decode(byte) - origin[axis]!)
  const range = fromOrigin(fill)
  const squaredRange = dot(range, range)
  // With a fill this close to the background, alpha would be a division by almost zero.
  if (squaredRange < MIN_SQUARED_BLEND_RANGE) return false
  // In the gamma-encoded space, a gray of 0.6 between white and black gives 1.2 / 3, an alpha of
  // 0.4.
  const alpha = dot(fromOrigin(color), range) / squaredRange
  if (alpha < MIN_ALPHA || alpha > MAX_ALPHA) return false
  const channel = (axis: number) =>
    encode(clamp(origin[axis]! + Math.min(1, alpha) * range[axis]!, 0, 1))
  // The projection ignores how far a color lies off the line, so a different hue is rejected only
  // here.
  return distance(lab([channel(0), channel(1), channel(2)]), 0, lab(color), 0) <= MAX_BLEND_ERROR
}

function dot(a: number[], b: number[]): number {
  return a.reduce((sum, value, axis) => sum + value * b[axis]!, 0)
}

function countWithin(mask: Uint8Array, maskWidth: number, bounds: BoundsRect): number {
  let count = 0
  for (let y = bounds.y; y < bounds.y + bounds.height; y++) {
    for (let x = bounds.x; x < bounds.x + bounds.width; x++) count += mask[y * maskWidth + x]!
  }
  return count
}
