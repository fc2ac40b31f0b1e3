import type { CanvasKit } from 'canvaskit-wasm'

/** The GPU 2D graphics library. Its objects live in WebAssembly memory and must be deleted. */
export type GraphicsLibrary = CanvasKit

let sharedInstance: Promise<GraphicsLibrary> | undefined

/** Loads the library once per page (or Node process). A failed load is retried by the next call. */
export function loadGraphicsLibrary(): Promise<GraphicsLibrary> {
  sharedInstance ??= instantiate().catch((error: unknown) => {
    sharedInstance = undefined
    throw error
  })
  return sharedInstance
}

async function instantiate(): Promise<GraphicsLibrary> {
  const { default: initialize } = await import('canvaskit-wasm/full')
  // In Node the library finds its .wasm file next to its script.
  if (import.meta.env.SSR) return initialize()
  const { default: wasmUrl } = await import('canvaskit-wasm/bin/full/canvaskit.wasm?url')
  return initialize({ locateFile: () => wasmUrl })
}
