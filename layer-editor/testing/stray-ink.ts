import type { BoundsRect } from '../../engine/document/records/point'

const TOLERANCE_PX = 2
/** The difference is in 8-bit channel levels. */
const MIN_INK_DIFFERENCE = 24

interface Background {
  width: number
  height: number
  data: Uint8Array
}

/**
 * Compares the ink of two RGBA images: the pixels that differ from their common background. Counts
 * the ink pixels in `area` that have no ink within two pixels in the other image.
 */
export function countStrayInk(
  first: Uint8Array,
  second: Uint8Array,
  background: Background,
  area: BoundsRect = { x: 0, y: 0, width: background.width, height: background.height },
): number {
  const [firstInk, secondInk] = [inkOf(first, background, area), inkOf(second, background, area)]
  if (firstInk.size === 0) throw new Error('There is no ink to compare.')
  const steps = Array.from({ length: 2 * TOLERANCE_PX + 1 }, (_, index) => index - TOLERANCE_PX)
  const offsets = steps.flatMap((dy) => steps.map((dx) => dy * background.width + dx))
  const strays = (ink: Set<number>, other: Set<number>) =>
    [...ink].filter((pixel) => !offsets.some((offset) => other.has(pixel + offset))).length
  return strays(firstInk, secondInk) + strays(secondInk, firstInk)
}

function inkOf(image: Uint8Array, { width, data }: Background, area: BoundsRect): Set<number> {
  const ink = new Set<number>()
  for (let y = Math.floor(area.y); y < area.y + area.height; y++) {
    for (let x = Math.floor(area.x); x < area.x + area.width; x++) {
      const pixel = y * width + x
      for (let offset = pixel * 4; offset < pixel * 4 + 4; offset++) {
        if (Math.abs(image[offset]! - data[offset]!) >= MIN_INK_DIFFERENCE) ink.add(pixel)
      }
    }
  }
  return ink
}
