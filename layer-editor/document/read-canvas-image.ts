import { convertToPng } from '../../engine/render/paint/convert-to-png'
import { readLayerAsset } from '../../renderer/layer-host/layer-assets'

/** Reads an image's bytes, those of an AVIF file as a PNG that the canvas can draw. */
export async function readCanvasImage(url: string): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = await readLayerAsset(url)
  // HEIC files begin like this too, but the browser rejects them.
  const mayBeAvif = new TextDecoder('latin1').decode(bytes.subarray(4, 8)) === 'ftyp'
  // An image that the browser can't decode either is reported once the document has loaded.
  return mayBeAvif ? convertToPng(new Blob([bytes])).catch(() => bytes) : bytes
}
