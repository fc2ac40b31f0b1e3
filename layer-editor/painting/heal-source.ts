/*
 * Chooses where the heal brush copies from. It averages the color just outside the brush, then
 * compares it with the mean color of eight spots on a wider ring. Spots whose disc would leave the
 * raster are skipped, and if none fits, a spot pushed back inside is used unscored. The raster is
 * only read.
 */
import { clamp } from '../../engine/document/records/clamp'
import type { Size } from '../../engine/document/records/point'
import { BYTES_PER_PIXEL, type PixelAccess, type RasterPoint } from './raster'

type Rgb = readonly [red: number, green: number, blue: number]

// biome-ignore lint/suspicious/noApproximativeNumericConstant: the rounding decides which pixels are sampled
const DIAGONAL = 0.707
/** The directions are listed in order of preference. */
const DIRECTIONS = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
  [DIAGONAL, DIAGONAL],
  [-DIAGONAL, DIAGONAL],
  [DIAGONAL, -DIAGONAL],
  [-DIAGONAL, -DIAGONAL],
] as const
/** A mean color samples about this many pixels per row. */
const SAMPLES_PER_ROW = 18
const MIN_SAMPLED_ALPHA = 16
const WHITE: Rgb = [255, 255, 255]

/** The nearby spot whose color is closest to what surrounds the brush. */
export function findHealSource(
  raster: PixelAccess,
  point: RasterPoint,
  radius: number,
): RasterPoint {
  // More than two radii, so the source disc doesn't overlap the brush: radius 10 gives 28.
  const distance = Math.max(2.8 * radius, 12)
  const reference = surroundingColor(raster, point, radius)
  let best = fallbackSource(raster.canvas, point, radius, distance)
  let bestScore = Number.POSITIVE_INFINITY
  for (const candidate of pointsAround(point, distance)) {
    if (!containsDisc(raster.canvas, candidate, radius)) continue
    const color = meanColor(raster, candidate, Math.max(3, 0.55 * radius))
    const score = colorDistance(color, reference)
    // On a tie the earlier direction stays, which is what gives the order of `DIRECTIONS` its
    // meaning.
    if (score >= bestScore) continue
    best = candidate
    bestScore = score
  }
  return best
}

function surroundingColor(raster: PixelAccess, point: RasterPoint, radius: number): Rgb {
  const { width, height } = raster.canvas
  // Probes outside the raster are dropped, since `meanColor` would move them to the edge and count
  // it again.
  const colors = pointsAround(point, 1.25 * radius)
    .filter(({ x, y }) => x >= 0 && x < width && y >= 0 && y < height)
    .map((probe) => meanColor(raster, probe, Math.max(2, 0.12 * radius)))
  // With no probe inside the raster, the color under the brush has to do.
  return average(colors) ?? meanColor(raster, point, radius)
}

/** A spot to the side, toward the raster's middle, for when no candidate fits in the raster. */
function fallbackSource(
  { width, height }: Size,
  { x, y }: RasterPoint,
  radius: number,
  distance: number,
): RasterPoint {
  // If the length is below two radii, the outer `max` wins and the disc still sticks out.
  const inset = (value: number, length: number) =>
    Math.max(radius, Math.min(length - radius, value))
  return { x: inset(x < width / 2 ? x + distance : x - distance, width), y: inset(y, height) }
}

function meanColor(raster: PixelAccess, point: RasterPoint, radius: number): Rgb {
  const reach = Math.max(2, Math.round(radius))
  const [x, width] = spanAround(point.x, reach, raster.canvas.width)
  const [y, height] = spanAround(point.y, reach, raster.canvas.height)
  const { data } = raster.getImageData(x, y, width, height)
  // The stride runs through the pixels as one sequence across rows. A block of 37 × 37 gives 2, so
  // every second pixel is sampled.
  const stride = Math.max(1, Math.floor(Math.sqrt(width * height) / SAMPLES_PER_ROW))
  const samples: Rgb[] = []
  for (let at = 0; at < data.length; at += stride * BYTES_PER_PIXEL) {
    if (data[at + 3]! >= MIN_SAMPLED_ALPHA) samples.push([data[at]!, data[at + 1]!, data[at + 2]!])
  }
  // An area with nothing but nearly transparent pixels counts as white.
  return average(samples) ?? WHITE
}

/**
 * Clamping the center keeps the span from being empty, which `getImageData` would reject. A value
 * of -5 with reach 2 gives start 0 and length 3.
 */
function spanAround(value: number, reach: number, limit: number): [start: number, length: number] {
  const center = clamp(Math.round(value), 0, limit - 1)
  const start = Math.max(0, center - reach)
  return [start, Math.min(limit, center + reach + 1) - start]
}

function pointsAround({ x, y }: RasterPoint, distance: number): RasterPoint[] {
  return DIRECTIONS.map(([dx, dy]) => ({ x: x + dx * distance, y: y + dy * distance }))
}

export function containsDisc(
  { width, height }: Size,
  { x, y }: RasterPoint,
  radius: number,
): boolean {
  // Touching the edge is allowed: radius 10 fits a side of 30 from 10 to 20.
  return x >= radius && y >= radius && x + radius <= width && y + radius <= height
}

function average(colors: readonly Rgb[]): Rgb | null {
  if (colors.length === 0) return null
  const mean = (channel: 0 | 1 | 2) =>
    colors.reduce((sum, color) => sum + color[channel], 0) / colors.length
  return [mean(0), mean(1), mean(2)]
}

function colorDistance(a: Rgb, b: Rgb): number {
  return Math.abs(a[0] - b[0]) + Math.abs(a[1] - b[1]) + Math.abs(a[2] - b[2])
}
