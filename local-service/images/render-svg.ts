/*
 * Wraps SVG content in a document of a given size and renders it to PNG. Each render starts its
 * own worker, which gets its input through `workerData` and posts back a single message with the
 * image.
 */
import { createRequire } from 'node:module'
import { Worker } from 'node:worker_threads'
import type { FontFace } from '../fonts/font-faces'

// Inline source: a worker can neither load TypeScript nor find its file in the bundle.
const RENDER = `
const { parentPort, workerData } = require('node:worker_threads')
const { Resvg } = require(workerData.renderer)
const png = new Resvg(workerData.svg, workerData.options).render().asPng()
parentPort.postMessage(png)
`
/**
 * Resolved here because the inline worker source has no file location of its own to resolve the
 * package from.
 */
const renderer = createRequire(import.meta.url).resolve('@resvg/resvg-js')

interface Size {
  width: number
  height: number
}

export function svgDocument({ width, height }: Size, content: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${content}</svg>`
}

/** Renders in a worker thread to keep the service responsive. */
export function renderSvg(
  size: Size,
  content: string,
  faces: readonly FontFace[] = [],
): Promise<Buffer> {
  const svg = svgDocument(size, content)
  // Faces can share a file, so duplicates are dropped. System fonts are off, which keeps the
  // result independent of the machine.
  const fontFiles = [...new Set(faces.map((face) => face.file))]
  const options = { font: { loadSystemFonts: false, fontFiles } }
  return new Promise((resolve, reject) => {
    const worker = new Worker(RENDER, { eval: true, workerData: { renderer, svg, options } })
    // The buffer arrives as a plain `Uint8Array`. Offset and length matter, as the array may cover
    // just part of its memory.
    worker.once('message', (png: Uint8Array) =>
      resolve(Buffer.from(png.buffer, png.byteOffset, png.length)),
    )
    worker.once('error', reject)
  })
}
