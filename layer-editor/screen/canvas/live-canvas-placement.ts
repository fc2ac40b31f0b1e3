import { isSeparated } from '../../island/gates'
import type { Island } from '../../island/island'

type Placement = Partial<Record<'left' | 'top' | 'width' | 'height' | 'transform', string>>

/** Where the live canvas lies in its host. A zoom that has not settled only scales it. */
export function liveCanvasPlacement(island: Island): Placement {
  if (!isSeparated(island)) return sizeOnDevicePixels('100%', '100%')
  const { viewportCrop: crop, workspaceZoom, committedZoom } = island.store.getState()
  const scale = workspaceZoom / committedZoom
  return {
    left: `${crop.x * scale}px`,
    top: `${crop.y * scale}px`,
    ...sizeOnDevicePixels(`${crop.width}px`, `${crop.height}px`),
    transform: scale === 1 ? 'none' : `scale(${scale})`,
  }
}

/**
 * The size that the engine gives the backing store: whole CSS pixels, rounded to device pixels. At
 * 150 % any other box can be one device pixel larger, and the browser then resamples the canvas.
 */
function sizeOnDevicePixels(width: string, height: string): Placement {
  const snap = (length: string) =>
    `calc(round(round(${length}, 1px) * ${devicePixelRatio}, 1px) / ${devicePixelRatio})`
  return { width: snap(width), height: snap(height) }
}
