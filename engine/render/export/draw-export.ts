import type { Canvas, Surface } from 'canvaskit-wasm'
import type { Bounds, Size } from '../../document/records/point'
import { deleteAfter } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { withRasterSurface } from '../library/raster-surface'

const MAX_SUPERSAMPLED_PIXELS = 2_000_000

interface ExportView {
  /** The part of the page that is drawn. */
  bounds: Bounds
  /** Output pixels per page unit. */
  scale: number
  supersampling: number
}

/** Supersampling at 2× smooths edges, but takes too much time and memory for a large image. */
export function supersamplingFor({ width, height }: Size): number {
  return width * height <= MAX_SUPERSAMPLED_PIXELS ? 2 : 1
}

/** Draws the view and returns `target`; null when there is no memory to supersample. */
export function drawExport(
  library: GraphicsLibrary,
  target: Surface,
  { bounds, scale, supersampling }: ExportView,
  draw: (canvas: Canvas) => void,
): Surface | null {
  const drawOn = (surface: Surface) => {
    const canvas = surface.getCanvas()
    canvas.scale(scale * supersampling, scale * supersampling)
    canvas.translate(-bounds.minX, -bounds.minY)
    draw(canvas)
    return surface
  }
  if (supersampling === 1) return drawOn(target)

  const [width, height] = [target.width(), target.height()]
  const snapshot = withRasterSurface(
    library,
    width * supersampling,
    height * supersampling,
    (surface) => drawOn(surface).makeImageSnapshot(),
  )
  if (!snapshot) return null
  const source = [0, 0, snapshot.width(), snapshot.height()]
  deleteAfter(snapshot, () =>
    target
      .getCanvas()
      .drawImageRectOptions(
        snapshot,
        source,
        [0, 0, width, height],
        library.FilterMode.Linear,
        library.MipmapMode.None,
      ),
  )
  return target
}
