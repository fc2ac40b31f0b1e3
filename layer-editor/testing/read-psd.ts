import Psd, { type Layer, type NodeChild } from '@webtoon/psd'

/** Unpremultiplied RGBA. */
type Pixels = ArrayLike<number>

/** Parses a PSD with a reader that shares no code with our writer. It lists layers top first. */
export function readPsd(bytes: ArrayBuffer | Uint8Array): Psd {
  return Psd.parse(new Uint8Array(bytes).buffer)
}

export function psdLayer(psd: Psd, name: string): Layer {
  const layer = psd.layers.find((candidate) => candidate.name === name)
  if (!layer) throw new Error(`The PSD has no layer "${name}".`)
  return layer
}

/** The names as a tree, with a group as `{ name: children }`. */
export function psdOutline(children: readonly NodeChild[]): unknown[] {
  return children.map((child) =>
    child.type === 'Group' ? { [child.name]: psdOutline(child.children) } : child.name,
  )
}

/** Stacks the visible layers, as an image editor would. Needs an opaque background. */
export async function composePsdLayers(psd: Psd): Promise<Pixels> {
  const canvas = new Uint8ClampedArray(psd.width * psd.height * 4).fill(255)
  for (const layer of psd.layers.toReversed()) {
    if (!layer.isHidden) drawLayer(psd, canvas, layer, await layer.composite(false, false))
  }
  return canvas
}

function drawLayer(psd: Psd, canvas: Uint8ClampedArray, layer: Layer, pixels: Pixels): void {
  const { left, top, width, height, composedOpacity } = layer
  for (let y = Math.max(0, top); y < Math.min(psd.height, top + height); y++) {
    for (let x = Math.max(0, left); x < Math.min(psd.width, left + width); x++) {
      const from = ((y - top) * width + x - left) * 4
      const to = (y * psd.width + x) * 4
      const alpha = (pixels[from + 3]! / 255) * composedOpacity
      for (let channel = 0; channel < 3; channel++) {
        canvas[to + channel] = pixels[from + channel]! * alpha + canvas[to + channel]! * (1 - alpha)
      }
    }
  }
}

/** The share of channel values that differ by more than `tolerance`. */
export function differingShare(a: Pixels, b: Pixels, tolerance: number): number {
  if (a.length !== b.length) throw new Error('The images differ in size.')
  let count = 0
  for (let index = 0; index < a.length; index++) {
    if (Math.abs(a[index]! - b[index]!) > tolerance) count++
  }
  return count / a.length
}
