/*
 * Draws page guides as thin lines across the whole viewport, skipping malformed records one by
 * one. Only their position follows the camera, so their thickness doesn't grow with the zoom.
 */
import type { Canvas, Paint } from 'canvaskit-wasm'
import * as v from 'valibot'
import type { SceneNode } from '../../document/records/scene-node'
import { selectionColor } from '../../document/records/state/overlay-style'
import { setPaintColor } from '../paint/paints'
import type { Camera } from './camera'

const GUIDE_OPACITY = 0.65

const GuideSchema = v.object({ axis: v.picklist(['X', 'Y']), offset: v.number() })

/** Draws the guides of an imported page, in screen coordinates. */
export function drawPageGuides(
  canvas: Canvas,
  page: SceneNode | undefined,
  camera: Camera,
  auxStroke: Paint,
): void {
  const guides = page?.source.fig.rawNodeFields.guides
  if (!Array.isArray(guides)) return
  setPaintColor(auxStroke, selectionColor, GUIDE_OPACITY)
  auxStroke.setStrokeWidth(1)
  for (const guide of guides) {
    if (!v.is(GuideSchema, guide)) continue
    // Page to screen: an X guide at 100 with zoom 2 and panX 30 lands at 230.
    const at = guide.offset * camera.zoom + (guide.axis === 'X' ? camera.panX : camera.panY)
    if (guide.axis === 'X') canvas.drawRect4f(at, 0, at + 1, camera.viewportHeight, auxStroke)
    else canvas.drawRect4f(0, at, camera.viewportWidth, at + 1, auxStroke)
  }
}
