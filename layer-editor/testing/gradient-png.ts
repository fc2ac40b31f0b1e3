import { encode } from 'fast-png'
import type { LayerSize } from '../../contract/layer-document'

/** An opaque image: red rises to the right, green downward, and `blue` tells images apart. */
export function gradientPng({ width, height }: LayerSize, blue: number): Uint8Array<ArrayBuffer> {
  const data = new Uint8Array(width * height * 3).fill(blue)
  for (let pixel = 0; pixel < width * height; pixel++) {
    data[pixel * 3] = ((pixel % width) / width) * 255
    data[pixel * 3 + 1] = (Math.floor(pixel / width) / height) * 255
  }
  return new Uint8Array(encode({ width, height, data, channels: 3 }))
}
