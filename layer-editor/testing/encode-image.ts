import { encode } from 'fast-png'
import type { EncodeImageRequest } from '../export/encode-image'

/** Replaces `export/encode-image` in Node, which has no canvas to encode with. PNG only. */
export async function encodeImage({ width, height, pixels }: EncodeImageRequest): Promise<string> {
  const png = encode({ width, height, data: new Uint8Array(pixels) }, { zlib: { level: 0 } })
  return `data:image/png;base64,${Buffer.from(png).toString('base64')}`
}
