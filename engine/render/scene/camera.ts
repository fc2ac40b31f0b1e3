import type { Canvas } from 'canvaskit-wasm'
import type { PagePoint } from '../../document/records/point'
import type { Viewport } from '../../document/records/state/editor-state'

/** What part of the page a canvas shows. Sizes are in CSS pixels. */
export interface Camera extends Viewport {
  /** Device pixels per CSS pixel. */
  dpr: number
  viewportWidth: number
  viewportHeight: number
}

/** A rectangle in page coordinates. */
export interface WorldViewport {
  x: number
  y: number
  w: number
  h: number
}

/** Wide enough to switch culling off. */
export const UNBOUNDED_VIEWPORT: Readonly<WorldViewport> = { x: -1e9, y: -1e9, w: 2e9, h: 2e9 }

export function worldViewportOf({
  panX,
  panY,
  zoom,
  viewportWidth,
  viewportHeight,
}: Camera): WorldViewport {
  return { x: -panX / zoom, y: -panY / zoom, w: viewportWidth / zoom, h: viewportHeight / zoom }
}

export function screenToCanvas({ panX, panY, zoom }: Viewport, x: number, y: number): PagePoint {
  return { x: (x - panX) / zoom, y: (y - panY) / zoom }
}

/** Takes a canvas that draws in screen coordinates to page coordinates. */
export function applyViewport(canvas: Canvas, { panX, panY, zoom }: Viewport): void {
  canvas.translate(panX, panY)
  canvas.scale(zoom, zoom)
}
