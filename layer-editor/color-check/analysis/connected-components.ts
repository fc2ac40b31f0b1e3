import type { BoundsRect, Size } from '../../../engine/document/records/point'

export interface Component extends BoundsRect {
  /** Indexes into the mask. */
  pixels: Uint32Array
}

/** The 8-connected components of a row-major mask that have at least `minPixels` pixels. */
export function connectedComponents(
  mask: Uint8Array,
  { width, height }: Size,
  minPixels: number,
): Component[] {
  const unvisited = mask.slice()
  // One flood-fill queue for all components: each keeps its own stretch of it as its pixels.
  const queue = new Uint32Array(mask.length)
  let end = 0
  const visit = (index: number) => {
    if (!unvisited[index]) return
    unvisited[index] = 0
    queue[end++] = index
  }

  const components: Component[] = []
  for (let seed = unvisited.indexOf(1); seed >= 0; seed = unvisited.indexOf(1, seed)) {
    const start = end
    visit(seed)
    for (let next = start; next < end; next++) {
      const x = queue[next]! % width
      const y = Math.floor(queue[next]! / width)
      for (let row = Math.max(0, y - 1); row <= Math.min(height - 1, y + 1); row++) {
        if (x > 0) visit(row * width + x - 1)
        visit(row * width + x)
        if (x < width - 1) visit(row * width + x + 1)
      }
    }
    if (end - start < minPixels) continue
    const pixels = queue.subarray(start, end)
    components.push({ ...pixelBounds(pixels, width), pixels })
  }
  return components
}

/** The bounding box of the given mask pixels. `pixels` must not be empty. */
export function pixelBounds(pixels: Uint32Array, maskWidth: number): BoundsRect {
  let left = Number.POSITIVE_INFINITY
  let top = Number.POSITIVE_INFINITY
  let right = 0
  let bottom = 0
  for (const index of pixels) {
    const x = index % maskWidth
    const y = Math.floor(index / maskWidth)
    left = Math.min(left, x)
    right = Math.max(right, x)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y)
  }
  return { x: left, y: top, width: right - left + 1, height: bottom - top + 1 }
}
