import { isSeparated } from '../gates'
import type { Island } from '../island'
import { bumpViewTick } from '../tracking'
import { onDevicePixel, panEditorTo } from './crop-viewport'

/**
 * Keeps the single canvas's image on whole device pixels, since a fractional position blurs it. The
 * engine's hand tool sends no viewport event, so this also bumps `viewTick`, which moves the
 * image's shadow and toolbar.
 */
export function keepPanOnDevicePixels(island: Island): () => void {
  const { editor } = island
  let seen = { x: editor.state.panX, y: editor.state.panY }
  return editor.onEditorEvent('repaint:requested', () => {
    const { panX: x, panY: y } = editor.state
    if (isSeparated(island) || (x === seen.x && y === seen.y)) return
    seen = onDevicePixel({ x, y }, island.screen?.measureStage()?.pixelRatio ?? 1)
    panEditorTo(island, seen)
    bumpViewTick(island)
  })
}
