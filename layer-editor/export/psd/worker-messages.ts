import type { BlendMode, LayerTextData } from 'ag-psd'

export type PsdTextLayer = LayerTextData

/** An encoded PNG. Its buffer may be longer but holds nothing else, so it can be transferred. */
export type PngBytes = Uint8Array<ArrayBuffer>

export interface PsdLayerProperties {
  name: string
  hidden: boolean
  opacity: number
  blendMode: BlendMode
  locked: boolean
}

export interface PsdLayerPixels {
  /** Where the PNG's top-left pixel lies on the canvas. */
  left: number
  top: number
  /** The layer alone, at full opacity. */
  png: PngBytes
}

export type PsdLayerRecord = PsdLayerProperties &
  (
    | { kind: 'group'; children: PsdLayerRecord[] }
    | ({ kind: 'pixel' } & PsdLayerPixels)
    | ({ kind: 'text'; text: PsdTextLayer } & PsdLayerPixels)
  )

export interface PsdExportRequest {
  width: number
  height: number
  compositePng: PngBytes
  /** The layers are listed bottom first, like the children of a group. */
  children: PsdLayerRecord[]
}

export type PsdExportReply = { ok: true; buffer: ArrayBuffer } | { ok: false; error: string }
