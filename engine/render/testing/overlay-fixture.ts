/*
 * Lets a test draw the overlays of a scene and then ask about single pixels. overlayView sets up
 * the graph and the renderer once; each call of draw renders again and returns readers for that
 * frame.
 */
import type { NodeId } from '../../document/records/node-id'
import type { Viewport } from '../../document/records/state/editor-state'
import type { CanvasRenderer } from '../renderer/canvas-renderer'
import type { OverlayState } from '../scene/overlay-state'
import { createScene, framePixels, type NodeSpec } from './scene-fixture'

const MIN_INK_ALPHA = 30

/** Draws only a scene's overlays, on transparency. Pixels are in screen coordinates. */
export function overlayView(
  renderer: CanvasRenderer,
  specs: NodeSpec[],
  viewport: Partial<Viewport> = {},
) {
  const { graph, pageId } = createScene(...specs)
  // The defaults undo the zoom and pan of an earlier view on the same renderer.
  Object.assign(renderer, { pageId, zoom: 1, panX: 0, panY: 0 }, viewport)
  let sceneVersion = 0
  // Node updates between two draws raise the version that the next render receives.
  graph.onNodeEvents({ updated: () => void sceneVersion++ })

  function draw(overlay: OverlayState = {}, selectedIds: Iterable<NodeId> = []) {
    renderer.render(graph, new Set(selectedIds), overlay, sceneVersion, 'overlays')
    const pixels = framePixels(renderer)
    function rgbaAt(x: number, y: number): number[] {
      // Four bytes per pixel, row by row: in a viewport 160 wide, 2.5, 1 starts at 4 * 162 = 648.
      const offset = 4 * (Math.floor(y) * renderer.viewportWidth + Math.floor(x))
      return [...pixels.subarray(offset, offset + 4)]
    }
    return {
      pixels,
      rgbaAt,
      /** Whether anything is drawn within a pixel of the point. */
      isInked: (x: number, y: number) =>
        [-1, 0, 1].some((dx) =>
          [-1, 0, 1].some((dy) => rgbaAt(x + dx, y + dy)[3]! > MIN_INK_ALPHA),
        ),
    }
  }
  return { graph, draw }
}
