import { isSeparated } from '../../island/gates'
import type { Island } from '../../island/island'

type Placement = Partial<Record<'left' | 'top' | 'width' | 'height' | 'transform', string>>

/** Where the live canvas lies in its host. A zoom that has not settled only scales it. */
export function liveCanvasPlacement(island: Island): Placement {
  if (!isSeparated(island)) return { width: '100%', height: '100%' }
  const { viewportCrop: crop, workspaceZoom, committedZoom } = island.store.getState()
  const scale = workspaceZoom / committedZoom
  return {
    left: `${crop.x * scale}px`,
    top: `${crop.y * scale}px`,
    width: `${Math.round(crop.width)}px`,
    height: `${Math.round(crop.height)}px`,
    transform: scale === 1 ? 'none' : `scale(${scale})`,
  }
}
